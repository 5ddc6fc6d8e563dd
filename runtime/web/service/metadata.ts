// Describes the open classes for programs that make their code from it.

import type { Application } from '../../application/application'
import { htmlEscape } from '../../../common/texts'
import type { CallDescription, SentType } from '../../documents/callDescription'
import type { DocumentProperty } from '../../documents/documentProperty'
import type { DataType } from '../../values/convert'
import { openClasses, SERVICE, typeName } from './openClasses'
import type { OpenClass } from './openClasses'

const TYPES: Readonly<Record<DataType, string>> = {
  vc: 'String',
  c: 'String',
  cl: 'String',
  id: 'Guid',
  i: 'Int32',
  ai: 'Int32',
  f: 'Double',
  d: 'Decimal',
  da: 'Date',
  ti: 'TimeOfDay',
  dt: 'DateTimeOffset',
  b: 'Boolean',
  bl: 'String',
  j: 'Untyped',
}

/**
 * The simple type `vc` becomes Edm.String, a list of documents of the class Order becomes
 * Collection(odata.Order), as a class without a namespace gets that of the service.
 */
export function typeOf(type: SentType): string {
  if (typeof type === 'string') return `Edm.${TYPES[type]}`
  return 'list' in type ? `Collection(${typeName(type.list)})` : typeName(type.document)
}

export function describeService(application: Application): string {
  const classes = [...openClasses(application).values()]
  // Classes without a namespace count under `odata`, and the set keeps one schema for each
  // namespace however many classes share it.
  const namespaces = new Set(
    classes.map((open) => typeName(open.documentClass.schema.className).split('.')[0]!),
  )
  const schemas = [...namespaces].map((namespace) => {
    // The dot at the end keeps the namespace `shop` from taking the classes of `shopping` too.
    const own = classes.filter((open) =>
      typeName(open.documentClass.schema.className).startsWith(`${namespace}.`),
    )
    return tag('Schema', { Namespace: namespace, xmlns: 'http://docs.oasis-open.org/odata/ns/edm' }, [
      ...own.map(entityType),
      ...own.flatMap(actions),
    ])
  })
  // Classes that show only as children of others still get a type above, but no set and no imports
  // of their operations.
  const sets = classes.filter(({ isSet }) => isSet)
  const container = tag('EntityContainer', { Name: 'Container' }, [
    ...sets.map((open) =>
      tag('EntitySet', { Name: open.name, EntityType: typeName(open.documentClass.schema.className) }),
    ),
    ...sets.flatMap((open) =>
      Object.keys(open.operations).map((name) =>
        tag('ActionImport', {
          Name: `${open.name}__${name}`,
          Action: `${namespaceOf(open)}.${open.name}__${name}`,
        }),
      ),
    ),
  ])
  const xmlns = 'http://docs.oasis-open.org/odata/ns/edm'
  return `<?xml version="1.0" encoding="utf-8"?>${tag(
    'edmx:Edmx',
    { Version: '4.0', 'xmlns:edmx': 'http://docs.oasis-open.org/odata/ns/edmx' },
    [
      tag('edmx:DataServices', {}, [
        ...schemas,
        tag('Schema', { Namespace: `${SERVICE}.service`, xmlns }, [container]),
      ]),
    ],
  )}`
}

/**
 * Must cut the name as `describeService` does for its schemas, or imports would point to actions
 * in a namespace that isn't there.
 */
function namespaceOf({ documentClass }: OpenClass): string {
  return typeName(documentClass.schema.className).split('.')[0]!
}

function entityType(open: OpenClass): string {
  return tag('EntityType', { Name: open.name }, [
    tag(
      'Key',
      {},
      open.keys.map(({ name }) => tag('PropertyRef', { Name: name })),
    ),
    ...[...open.properties.values()].map((property) => describeProperty(property, open)),
    ...[...open.children].map(([name, child]) =>
      tag('NavigationProperty', {
        Name: name,
        Type: `Collection(${typeName(child.documentClass.schema.className)})`,
        ContainsTarget: 'true',
      }),
    ),
  ])
}

/**
 * Programs must give new documents what is not nullable. So only that counts as such which they can give, and not what the
 * cloud fills in.
 */
function describeProperty(property: DocumentProperty, open: OpenClass): string {
  const { name, datatype, maxlength, scale, nullable, pk, valueList } = property
  // `OpenClass` keeps just properties with a datatype, so the assertion holds. Those with a list
  // of values are texts for programs, whatever datatype they have, and get no length.
  const type = valueList ? 'Edm.String' : typeOf(datatype!)
  const isGiven = open.mayWrite(property, 'insert')
  // Without the attribute Nullable a property counts as nullable. A decimal with scale 0 gets 0,
  // one without a scale gets `variable`. What is no key and can't be written at any time is marked
  // as computed.
  return tag(
    'Property',
    {
      Name: name,
      Type: type,
      ...((pk || (isGiven && !nullable)) && { Nullable: 'false' }),
      ...(type === 'Edm.String' && maxlength && !valueList && { MaxLength: String(maxlength) }),
      ...(type === 'Edm.Decimal' && { Scale: String(scale ?? 'variable') }),
    },
    pk || isGiven || open.mayWrite(property, 'update')
      ? []
      : [tag('Annotation', { Term: 'Org.OData.Core.V1.Computed', Bool: 'true' })],
  )
}

/**
 * Operations are unbound and carry the name of the class, as in `Order__close`, which must match
 * the imports in `describeService`. Methods are bound to the document in `self`, whose type tells
 * apart methods of the same name in several classes.
 */
function actions(open: OpenClass): string[] {
  const self = { Name: 'self', Type: typeName(open.documentClass.schema.className), Nullable: 'false' }
  return [
    ...Object.entries(open.operations).map(([name, call]) => action({ Name: `${open.name}__${name}` }, call)),
    ...Object.entries(open.methods).map(([name, call]) =>
      action({ Name: name, IsBound: 'true' }, call, [tag('Parameter', self)]),
    ),
  ]
}

function action(
  names: Attributes,
  { takes = {}, returns }: CallDescription,
  first: readonly string[] = [],
): string {
  return tag('Action', names, [
    ...first,
    ...Object.entries(takes).map(([Name, type]) => tag('Parameter', { Name, Type: typeOf(type) })),
    ...(returns ? [tag('ReturnType', { Type: typeOf(returns) })] : []),
  ])
}

type Attributes = Readonly<Record<string, string>>

/**
 * Attribute values are escaped here, but content goes in as it is and must be markup already.
 * Without content the element closes itself.
 */
function tag(name: string, attributes: Attributes, content: readonly string[] = []): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${htmlEscape(value)}"`)
  const start = `<${name}${written.join('')}`
  return content.length > 0 ? `${start}>${content.join('')}</${name}>` : `${start}/>`
}
