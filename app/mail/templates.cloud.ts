// The templates of the app's mails. A name between two pairs of percent signs is a place to fill.

import { getResourceFile } from '../../runtime'
import type { Application, Session } from '../../runtime'
import { inItalian } from '../library/translation'
import type { MAIL_TEMPLATES } from '../resMap'

export type MailTemplate = keyof typeof MAIL_TEMPLATES

const PLACE = /%%(\w+)%%/g
/** What a template itself says, between its tags and places. */
export const WORDS = /(?<=>)[^<>%]+/g

/**
 * Fills all places at once, so that a value can't contain a further place. Places without a value stay. `translate`
 * gives the template's own words in the reader's language.
 */
export async function fillTemplate(
  session: Session,
  name: MailTemplate,
  values: Readonly<Record<string, string>>,
  translate = inItalian,
): Promise<string> {
  const template = (await readTemplate(session, name)).replace(WORDS, (t) => translate({ t }))
  return fillPlaces(template, { ...senderOf(session), ...values })
}

export function fillPlaces(text: string, values: Readonly<Record<string, string>>): string {
  return text.replace(PLACE, (place, name: string) => (Object.hasOwn(values, name) ? values[name]! : place))
}

/** The templates that were read already. They are part of the app, so they change only when it is started again. */
const templates = new WeakMap<Application, Map<MailTemplate, Promise<string>>>()

function readTemplate(session: Session, name: MailTemplate): Promise<string> {
  const { application } = session
  const known = templates.get(application) ?? new Map<MailTemplate, Promise<string>>()
  templates.set(application, known)
  const text = known.get(name) ?? getResourceFile(session, name)!.readAll()
  known.set(name, text)
  // The next mail tries again.
  text.catch(() => known.delete(name))
  return text
}

/** The name and address of the service's operator, for the end of mails. */
function senderOf({ application }: Session): Record<string, string> {
  const { backOfficeUrl, backOfficeLabel, companyName } = application.cloudServices
  return { urlBackend: backOfficeUrl, labelBackend: backOfficeLabel || backOfficeUrl, azienda: companyName }
}
