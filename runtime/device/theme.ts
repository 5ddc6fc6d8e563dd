// The colours and options of the app's look, and style names that some browsers only know with a prefix.

import { unCamelCase } from '../../common/texts'

/**
 * The theme with which a session starts. Device, app and user change the session's copy. In the style sheet, in styles
 * of elements and in paths of required files, "$" with a name stands for the value.
 */
export function createTheme(): Record<string, string> {
  return {
    primary: '#387ef5',
    graylight1: '#b0b0b0',
    graylight2: '#b8b8b8',
    graylight3: '#c0c0c0',
    graylight4: '#c8c8c8',
    graylight5: '#d0d0d0',
    graylight6: '#d8d8d8',
    graylight7: '#e0e0e0',
    graylight8: '#e8e8e8',
    graylight9: '#fafafa',
    ionPlatform: 'md',
    light: '#F4F4F4',
    dark: '#222222',
    bright: '#FFC125',
    vibrant: '#663399',
    focus: '#3d81f8',
    haptic: 'true',
    ionIcons: '4',
  }
}

const PREFIXED = [
  'alignItems',
  'flex',
  'flexDirection',
  'flexWrap',
  'justifyContent',
  'transform',
  'flexGrow',
  'flexShrink',
  'alignSelf',
  'flexFlow',
  // This one is a value of "display", not a property.
  'inlineFlex',
  'order',
  'alignContent',
]

/** Style names with the statements that give the name to use on the device at hand. */
export const STYLE_MAP: ReadonlyMap<string, string> = new Map(
  PREFIXED.map((name) => [name, `$ua=safari:-webkit-${unCamelCase(name)};${unCamelCase(name)}`]),
)
