// Use, Edit and Plan: what a click on the app does.

import type { Client } from '../../client'
import { makeButton } from '../panel/button'
import type { Mode, Tool } from '../panel/panel'
import { makeDraggable } from '../panel/draggable'
import type { SourceLine } from '../panel/sourceLine'
import type { Preview } from '../preview'
import { Environment } from './environment'
import { dataOfTool, toolNames } from './toolBox'

/**
 * One environment for each client, so that all modes share its selection and its listener. The
 * weak key lets it go together with the client.
 */
const environments = new WeakMap<Client, Environment>()

export function addModes(preview: Preview, line: SourceLine): void {
  const environmentOf = (client: Client): Environment => {
    const known = environments.get(client)
    if (known) return known
    const made = new Environment(client, line)
    environments.set(client, made)
    return made
  }
  // The panel chooses the first mode that is added, so Edit holds unless the page's address names
  // another.
  const modes: readonly Mode[] = [
    {
      name: 'Edit',
      hint: 'Click to select and to read the line. Drag to move, pull an edge of what is selected to resize it, or draw a rectangle. Double-click a calendar or chart, or select it and press Enter, to set its options. The sources stay as they are: the next load undoes it.',
      start: (client) => environmentOf(client).edit(),
      // Going from Edit to Plan thus runs use and then plan: edit mode is switched off before plan
      // mode is switched on.
      end: (client) => environmentOf(client).use(),
    },
    {
      name: 'Plan',
      hint: 'Put widgets beside each other or into each other. Each click selects one level deeper.',
      start: (client) => environmentOf(client).plan(),
      end: (client) => environmentOf(client).use(),
    },
    {
      name: 'Use',
      hint: 'The app works as it does for everybody.',
      start(client) {
        environmentOf(client).use()
        // While somebody edits, the app isn't told of another device.
        preview.devices.sendDeviceToApp()
      },
    },
  ]
  for (const mode of modes) preview.panel.addMode(mode)
  // Looks up the client at each call, as it may have changed or not be there yet. In Use this only
  // shows the source line, without selecting.
  line.onChoose = (id) => {
    const { client } = preview.frame
    if (client) environmentOf(client).choose(id)
  }
}

export const toolBox: Tool = {
  title: 'Drag onto the screen',
  open(place, preview) {
    place.className = 'controls'
    for (const name of toolNames) {
      const tool = makeButton(name)
      makeDraggable(tool, dataOfTool(name), preview, (isRunning) => {
        const { client } = preview.frame
        // Takes only an environment that a mode has made already; a drag doesn't create one. The
        // widgets themselves ignore showTargets outside plan mode.
        const environment = client && environments.get(client)
        if (isRunning) environment?.widgets.showTargets()
        else environment?.widgets.hideTargets()
      })
      place.append(tool)
    }
  },
}
