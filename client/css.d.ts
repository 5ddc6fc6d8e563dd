// Modules import the style sheets that they need. The build collects them.

declare module '*.css'
