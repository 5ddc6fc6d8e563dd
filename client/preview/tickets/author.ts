// Who votes and comments on this page. His name stays for the next time.

import { activityTypes } from '../../../common/feedback'
import { generateUID24 } from '../../../common/ids'
import { asRecord, parseJson } from '../../../common/values'
import type { Activity } from './service'

/**
 * Keeps an id, a name and an email in the browser's local storage and puts them into votes and
 * comments. The constructor reads what was kept; a newly made id lasts beyond this page only once
 * keep has run. A comment is a vote with another type, plus the email and the text.
 */
const KEPT = 'previewFeedbackAuthor'

export class Author {
  readonly id: string
  name: string
  email: string

  constructor() {
    const kept = parseJson(localStorage.getItem(KEPT) ?? '')
    const { id, name, email } = asRecord(kept) as Partial<Author>
    this.id = id || generateUID24()
    this.name = name ?? ''
    this.email = email ?? ''
  }

  keep(): void {
    const { id, name, email } = this
    localStorage.setItem(KEPT, JSON.stringify({ id, name, email }))
  }

  vote(): Activity {
    return {
      AuthorID: this.id,
      AuthorName: this.name,
      ActivityDate: formatDate(new Date()),
      ActivityType: activityTypes.vote,
    }
  }

  comment(Message: string): Activity {
    const { ActivityType: _vote, ...activity } = this.vote()
    return { ...activity, AuthorEmail: this.email, Message, ActivityType: activityTypes.comment }
  }
}

/** "2021-3-3 9:5:2" */
function formatDate(date: Date): string {
  // Months count from 0, so March gives 2 and needs the 1 added. Nothing is padded, and the time
  // is local.
  const day = [date.getFullYear(), date.getMonth() + 1, date.getDate()].join('-')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].join(':')}`
}
