/*
 * Turns numbered values into request bodies for each kind of write, and later recovers those
 * numbers from the records that the server returns. Each body hides the number in a field of its
 * kind: readiness in the body weight, the others in a text mark that also holds the date.
 * `buildBody` and `readNumbers` use the same entry of `FORMS`, so what one encodes the other can
 * decode. A test can then compare plain numbers instead of whole records.
 */
import { compareText } from '../../src/lib/compare-text'
import {
  parseCoachDiaryResponse,
  serializeCoachDiaryResponse,
} from '../../src/lib/diary/coach-diary-response'
import { isRecord } from '../../src/lib/guards'
import type { AssignedPlan } from '../../src/types/training'
import { GOOD_MORNING } from '../records'
import type { WriteKind } from './schedule'

/** What the writes of an account are about. */
export interface Subject {
  plan: AssignedPlan
  athleteId: string
  assignedPlanId: string
  planDay: string
  blockIds: string[]
}

export interface TypedValue {
  /** Counts up: the higher number is the newer value. */
  number: number
  /** 0 or 1; each has a calendar day and a plan block of its own. */
  day: number
  entryDate: string
  subject: Subject
}

interface Form {
  build: (value: TypedValue) => Record<string, unknown>
  /** Where the coach finds what the server made of it. */
  path: (value: TypedValue) => string
  /** The number of the value that a record of the server holds; null for another record. */
  read: (record: Record<string, unknown>, value: TypedValue) => number | null
}

/**
 * Added by `build` and subtracted by `read`, so both must use the same offset: number 7 is sent as
 * the weight 57 and read back as 57 - 50 = 7.
 */
const LIGHTEST = 50

const readDiaryPath: Form['path'] = ({ subject }) =>
  `/coach/diary?athleteId=${subject.athleteId}&entryDate=${subject.planDay}`

/**
 * The `Record` type makes the compiler demand an entry for each `WriteKind`. Within an entry,
 * `read` must look at the field where `build` put the number.
 */
const FORMS: Record<WriteKind, Form> = {
  readiness: {
    build: ({ number, entryDate }) => ({
      ...GOOD_MORNING,
      entryDate,
      bodyWeight: LIGHTEST + number,
      observationContext: { observedAt: null, trainingRelation: 'unknown' },
    }),
    path: ({ subject, entryDate }) => `/coach/athletes/${subject.athleteId}/readiness?entryDate=${entryDate}`,
    read: (record, { entryDate }) =>
      record['entryDate'] === entryDate ? Number(record['bodyWeight']) - LIGHTEST : null,
  },
  'device-health': {
    // `syncedAt` comes from the clock, so two bodies built from the same value can differ in it.
    build: value => ({
      entryDate: value.entryDate,
      provider: 'apple-health',
      sourceDevice: markOf(value),
      sleep: null,
      heartRate: null,
      oxygenSaturation: null,
      workout: null,
      rawPayload: null,
      syncedAt: new Date().toISOString(),
    }),
    path: ({ subject, entryDate }) =>
      `/coach/athletes/${subject.athleteId}/device-health?entryDate=${entryDate}`,
    read: (record, value) => readMark(record['sourceDevice'], value),
  },
  execution: {
    build: value => ({
      assignedPlanId: value.subject.assignedPlanId,
      assignedBlockId: value.subject.blockIds[value.day],
      completed: true,
      notes: markOf(value),
      setsCompleted: null,
      repsCompleted: null,
      weightKg: null,
      durationMinutes: null,
      rpe: null,
    }),
    path: ({ subject }) =>
      `/coach/athletes/${subject.athleteId}/execution?scope=all&entryDate=${subject.planDay}`,
    // The block isn't compared here. The path covers the whole plan day, and the date in the mark
    // separates the values of day 0 and day 1.
    read: (record, value) => readMark(record['notes'], value),
  },
  'coach-diary': {
    // Both days of a schedule share `planDay` as their entry date here, so only the mark in the
    // notes shows which day the value belongs to.
    build: value => ({
      athleteId: value.subject.athleteId,
      assignedPlanId: value.subject.assignedPlanId,
      entryDate: value.subject.planDay,
      scope: 'day',
      notes: markOf(value),
      assignedBlockIds: [],
      assignedExerciseIds: [],
    }),
    path: readDiaryPath,
    read: (record, value) => readMark(record['notes'], value),
  },
  'coach-answer': {
    build: value => {
      const { assignedPlanId, athleteId, blockIds, planDay } = value.subject
      const blockId = blockIds[value.day] ?? ''
      return {
        athleteId,
        assignedPlanId,
        entryDate: planDay,
        scope: 'tasks',
        notes: serializeCoachDiaryResponse({
          sourceExecutionResultId: `${assignedPlanId}:${blockId}`,
          decision: 'no_change',
          message: markOf(value),
        }),
        assignedBlockIds: [blockId],
        assignedExerciseIds: [],
      }
    },
    path: readDiaryPath,
    read: (record, value) => {
      const blockIds = record['assignedBlockIds']
      // The diary path also returns entries of the other kind and for other blocks, so an entry
      // counts only if it names the block of this day and its notes parse as an answer.
      const isSameReport = Array.isArray(blockIds) && blockIds.includes(value.subject.blockIds[value.day])
      const answer = parseCoachDiaryResponse(String(record['notes']))
      return isSameReport && answer ? readMark(answer.message, value) : null
    },
  },
}

export function buildBody(kind: WriteKind, value: TypedValue): Record<string, unknown> {
  return FORMS[kind].build(value)
}

/** The numbers of the values that the server holds for the same record, each as often as it holds it, newest first. */
export async function readNumbers(
  kind: WriteKind,
  value: TypedValue,
  get: (path: string) => Promise<unknown>,
): Promise<number[]> {
  const { path, read } = FORMS[kind]
  const answer = await get(path(value))
  // The records may be direct properties of the response or in arrays one level down; `flat`
  // handles both. A response that isn't an object gives an empty list.
  const records = Object.values(isRecord(answer) ? answer : {}).flat()
  // Sorting comes before mapping, because the bare numbers no longer carry `updatedAt`.
  return records
    .filter(isRecord)
    .sort((one, other) => compareText(String(other['updatedAt']), String(one['updatedAt'])))
    .map(record => read(record, value))
    .filter(number => number !== null)
}

/** The day tells the value from those of other schedules. */
function markOf({ number, entryDate }: TypedValue): string {
  return `№${number} ${entryDate}`
}

function readMark(text: unknown, { entryDate }: TypedValue): number | null {
  // With the entry date 2026-03-11, "№12 2026-03-11" gives 12, and "№12 2026-03-12" gives null.
  // Text without a mark, or a missing field, leaves `day` undefined and also gives null.
  const [, number, day] = /^№(\d+) (.+)$/.exec(String(text)) ?? []
  return day === entryDate ? Number(number) : null
}
