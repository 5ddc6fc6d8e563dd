// What the web API says when it can't do a request: the number of HTTP, a number of its own, and a text in which |1 and |2
// stand for what was wrong.

import { formatMessage } from '../../../common/texts'
import { StatusError } from '../../errors/statusError'

/**
 * Builds the errors that the API raises for refused requests. serviceError takes a row by its
 * name, shortens long arguments, puts them into the text and returns an error that also carries
 * the row's status and code; throwing it is left to the caller. The code -1 is shared by several
 * rows, so the code alone doesn't tell those apart.
 */
const ERRORS = {
  unknownError: [400, -1, 'Unknown error'],
  malformedRequest: [400, -2, 'Malformed request'],
  notImplemented: [501, -3, "Request type not implemented: '|1'"],
  notAcceptable: [406, -4, "Not acceptable: '|1'"],
  disabledService: [403, 2, "Class '|1' does not have a Web API service"],
  unexpectedKeyPredicate: [
    400,
    3,
    'Key predicates are expected only for document loading or for non-static method calls',
  ],
  badBody: [415, 4, "Body type 'application/json' was expected: found '|1'"],
  unexpectedBody: [400, 5, 'Body is only expected for save operations'],
  missingBody: [400, 6, 'Missing body'],
  unknownProperty: [400, 7, "Property '|1' is unknown"],
  noKeyProperty: [400, 8, "Property '|1' is not a primary key"],
  missingPropertyKey: [400, 9, "Property key '|1' is missing"],
  badValueProperty: [400, 10, "|2 is not a valid value for property '|1'"],
  unknownMethod: [400, 11, "Method '|1' is unknown"],
  notAllowedMethod: [403, 12, "Method '|1' is not allowed when invoking Web APIs"],
  wrongMethod: [405, 13, "Invoking method '|1' requires a POST request"],
  unknownParameter: [400, 14, "Parameter '|1' is unknown"],
  badValueParameter: [400, 15, "|2 is not a valid value for parameter '|1'"],
  unknownOption: [400, 16, "Option '|1' is unknown"],
  badValueOption: [400, 17, "|2 is not a valid value for option '|1'"],
  notFound: [404, -1, 'Document not found'],
  notValid: [400, -1, '|1'],
  wrongPassword: [401, -1, 'Wrong name or password'],
  tooManyTries: [429, -1, 'Too many tries: come again later'],
  tooManyRows: [400, -1, 'More than |1 documents: ask for fewer with $filter or $top'],
} as const satisfies Readonly<Record<string, readonly [status: number, code: number, text: string]>>

/** Longer texts would only fill logs. */
const LONGEST = 200

/**
 * Its class matters as well as its fields: failure in webApi.ts asks a stranger for a password on
 * other errors with status 403, but not on one of these.
 */
export class ServiceError extends StatusError {
  constructor(
    message: string,
    status: number,
    readonly code: number,
  ) {
    super(message, status)
  }
}

/**
 * Arguments go by the numbers in the text, not by their order in it: badValueProperty takes the
 * property's name first and the value second, though its text begins with the value.
 */
export function serviceError(kind: keyof typeof ERRORS, ...args: readonly string[]): ServiceError {
  const [status, code, text] = ERRORS[kind]
  // Each argument is cut before it enters the text, so the fixed words stay whole. 200 characters
  // pass unchanged; 201 become 200 and the ellipsis.
  const shown = args.map((argument) =>
    argument.length > LONGEST ? `${argument.slice(0, LONGEST)}…` : argument,
  )
  return new ServiceError(formatMessage(text, shown, '|'), status, code)
}
