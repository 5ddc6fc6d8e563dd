// The templates of the app's mails. A name between two pairs of percent signs is a place to fill.

import type { Session } from '../../runtime'
import { resMap } from '../resMap'
import type { MAIL_TEMPLATES } from '../resMap'

export type MailTemplate = keyof typeof MAIL_TEMPLATES

const PLACE = /%%(\w+)%%/g

/** Fills all places at once, so that a value can't contain a further place. Places without a value stay. */
export async function fillTemplate(
  session: Session,
  name: MailTemplate,
  values: Readonly<Record<string, string>>,
): Promise<string> {
  return fillPlaces(await readTemplate(session, name), { ...senderOf(session), ...values })
}

export function fillPlaces(text: string, values: Readonly<Record<string, string>>): string {
  return text.replace(PLACE, (place, name: string) => (Object.hasOwn(values, name) ? values[name]! : place))
}

async function readTemplate({ fs }: Session, name: MailTemplate): Promise<string> {
  const path = resMap.get(name)!
  return fs.file(path.slice(path.lastIndexOf('/') + 1), 'resource').readAll()
}

/** The name and address of the service's operator, for the end of mails. */
function senderOf({ application }: Session): Record<string, string> {
  const { backOfficeUrl, backOfficeLabel, companyName } = application.cloudServices
  return { urlBackend: backOfficeUrl, labelBackend: backOfficeLabel || backOfficeUrl, azienda: companyName }
}
