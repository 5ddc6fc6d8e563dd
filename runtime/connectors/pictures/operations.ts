// The operations on pictures that the tool GraphicsMagick does, by its own names.

const NAMES = [
  'adjoin average backdrop clip coalesce createDirectories deconstruct flatten matte monitor mosaic name noop',
  'normalize ping progress remote render screen sharedMemory stereo usePixmap windowGroup strip noProfile flip flop',
  'minify despeckle monochrome enhance equalize trim drawPolyline drawPolygon drawBezier sepia autoOrient',
  'comment label affine authenticate borderColor box channel colorMap compose compress convolve define delay display',
  'dispose dissolve encoding endian foreground highlightColor highlightStyle iconGeometry intent list log loop',
  'matteColor maximumError mode opaque pause pen pointSize preview process recolor sample scene silent snaps stegano',
  'textFont transform transparent treeDepth update units view virtualPixel visual window interlace setFormat filter',
  'magnify quality charcoal antialias bitdepth colors colorspace contrast cycle dither edge emboss implode median',
  'negative noise paint solarize spread swirl type gravity fill strokeWidth fontSize draw',
  'bluePrimary border displace fuzz gaussian greenPrimary orderedDither randomThreshold redPrimary samplingFactor',
  'scenes set segment shade shadow shear threshold watermark wave whitePoint density resample rotate blur limit raise',
  'lower roll sharpen stroke drawPoint',
  'colorize geometry motionBlur page shave rawSize resize scale modulate gamma extent',
  'blackThreshold chop frame lat level operator unsharp whiteThreshold region drawLine drawCircle drawText setDraw',
  'repage crop drawRectangle drawArc drawEllipse',
] as const

/**
 * Takes the word before the first space and calls itself with the rest: "lower roll sharpen" gives
 * "lower", then "roll", and "sharpen", without a space, ends it. Two spaces in a row would add an
 * empty name.
 */
type Words<Line extends string> = Line extends `${infer Word} ${infer Others}` ? Word | Words<Others> : Line

/**
 * Needs the "as const" above: with plain strings this would be just string, and a misspelt
 * operation would compile.
 */
export type Operation = Words<(typeof NAMES)[number]>

/**
 * split() only gives strings, so the cast holds as long as it cuts lines exactly as Words does. GM
 * defines these as properties that can't be redefined, so a name repeated here, or also put in
 * FILE_OPERATIONS or QUERIES, throws on loading.
 */
export const OPERATIONS = NAMES.flatMap((line) => line.split(' ')) as readonly Operation[]

/** These take files or folders of the app. "write": the tool writes there. */
export const FILE_OPERATIONS = {
  append: 'read',
  composite: 'read',
  file: 'read',
  map: 'read',
  mask: 'write',
  outputDirectory: 'write',
  profile: 'read',
  texture: 'read',
  tile: 'read',
  font: 'read',
} as const

/**
 * pathOf() looks up the access by this name. Other operations refuse file objects before recording
 * them, so the lookup finds an entry.
 */
export type FileOperation = keyof typeof FILE_OPERATIONS

/** These answer something about the picture. */
export const QUERIES = [
  'size',
  'format',
  'depth',
  'color',
  'res',
  'filesize',
  'identify',
  'orientation',
] as const

/**
 * Unlike operations, these aren't recorded: each runs the tool at once, with what was recorded so
 * far.
 */
export type Query = (typeof QUERIES)[number]
