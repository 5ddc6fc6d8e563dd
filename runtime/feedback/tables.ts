// Where the cloud keeps the tickets.

import type { OwnTable } from '../database/ownTable'
import type { DataModelSchema } from '../database/schema/definition'

/** For an application that has no database of its own: what the host was given. */
export const HOST_DATABASE: DataModelSchema = {
  id: 'feedback',
  name: 'Feedback',
  type: 'Postgres',
  cs: true,
  tables: [],
}

/** The applications that tickets are about, once for each project and kind of build. */
const APPLICATIONS: OwnTable = {
  name: 'z_issueapplications',
  creation: [
    `create table z_issueapplications (
      id text primary key,
      projectjsonid text not null,
      applicationjsonid text not null,
      applicationname text not null,
      format text not null,
      unique (applicationjsonid, projectjsonid, format))`,
  ],
}

/** `activities`: votes and comments. Who takes his vote back names it by its exact text. */
const TICKETS: OwnTable = {
  name: 'z_issues',
  creation: [
    `create table z_issues (
      id text primary key,
      issueapplicationid text not null references z_issueapplications,
      projectjsonid text not null,
      applicationjsonid text not null,
      code integer not null,
      buildid text,
      buildname text,
      buildformat text not null,
      forkchainid text,
      authorid text not null,
      authorname text not null,
      authorlanguage text,
      notificationemails text,
      description text not null,
      sourceobject jsonb not null,
      screenshot text,
      trace text,
      creationdate timestamptz not null default now(),
      issuetype integer not null,
      activities text[] not null default '{}',
      votes integer not null default 0,
      unique (applicationjsonid, code))`,
  ],
}

export const TICKET_TABLES = [APPLICATIONS, TICKETS]
