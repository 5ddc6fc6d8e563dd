// Style sheets are imported where they belong; the build collects them.

declare module '*.css'
