/** What a calendar can show: the widget takes these words, and the application lists them for choices. */
export const CALENDAR_VIEWS = [
  'dayGridMonth',
  'dayGridWeek',
  'dayGridDay',
  'timeGridWeek',
  'timeGridDay',
  'listDay',
  'listWeek',
  'listMonth',
  'listYear',
] as const

export const CALENDAR_THEMES = [
  'cerulean',
  'cosmo',
  'cyborg',
  'darkly',
  'flatly',
  'litera',
  'lumen',
  'minty',
  'sketchy',
  'slate',
  'solar',
] as const
