// How a device refuses what it can't do at all: its launcher or browser lacks the plugin, or the plugin the operation.

export const NO_PLUGIN = 'Plugin not found'
export const NO_OPERATION = 'Method not found'
