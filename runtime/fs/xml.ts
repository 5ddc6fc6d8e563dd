// XML as records. An element's children are lists under their names, its attributes stand under "$", and an element that
// holds only text is that text. The converter is loaded with the first use.

import { isRecord } from '../../common/values'

const SHARED = { ignoreAttributes: false, attributesGroupName: '$', attributeNamePrefix: '' } as const

export const Xml = {
  /** Fails when the text is no XML. */
  async parse(text: string): Promise<unknown> {
    const { XMLParser, XMLValidator } = await import('fast-xml-parser')
    const fault = XMLValidator.validate(text)
    if (fault !== true) throw new Error(`${fault.err.msg} in line ${fault.err.line}`)
    const parser = new XMLParser({
      ...SHARED,
      parseTagValue: false,
      // Signs that are written by number, too.
      htmlEntities: true,
      trimValues: false,
      // Only the line breaks and blanks between elements mean nothing.
      tagValueProcessor: (_name, text, _path, _hasAttributes, isLeaf) =>
        isLeaf || text.trim() !== '' ? text : '',
      ignoreDeclaration: true,
      isArray: (_name, path, _isLeaf, isAttribute) => !isAttribute && String(path).includes('.'),
    })
    return parser.parse(text)
  },

  /** `headless`: without the declaration. */
  async stringify(record: object, { headless = false }: { headless?: boolean } = {}): Promise<string> {
    const { XMLBuilder } = await import('fast-xml-parser')
    const text = new XMLBuilder({
      ...SHARED,
      suppressEmptyNode: true,
      suppressBooleanAttributes: false,
    }).build(asWritten(record))
    return headless ? text : `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n${text}`
  },
}

/** What has no value isn't written, neither as an attribute nor in a list, and dates are written as everybody reads them. */
function asWritten(record: object): unknown {
  return JSON.parse(
    JSON.stringify(record, (name, value: unknown) => {
      if (typeof value === 'bigint') return String(value)
      if (Array.isArray(value)) return value.filter((each) => each !== undefined)
      return name === '$' && isRecord(value)
        ? Object.fromEntries(Object.entries(value).filter(([, each]) => each !== null))
        : value
    }),
  )
}
