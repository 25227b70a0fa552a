import { compareText } from '../../src/lib/compare-text'
import {
  parseCoachDiaryResponse,
  serializeCoachDiaryResponse,
} from '../../src/lib/diary/coach-diary-response'
import { isRecord } from '../../src/lib/guards'
import type { AssignedPlan } from '../../src/types/training'
import { GOOD_MORNING } from '../records'
import type { WriteKind } from './schedule'

/** The athlete, plan and blocks to which the writes of an account belong. */
export interface Subject {
  plan: AssignedPlan
  athleteId: string
  assignedPlanId: string
  planDay: string
  blockIds: string[]
}

export interface TypedValue {
  /** Raised with every write, so that a higher number is a newer value. */
  number: number
  /** The index of the date and of the plan's block to which the value belongs: 0 or 1. */
  day: number
  entryDate: string
  subject: Subject
}

interface RecordKind {
  build: (value: TypedValue) => Record<string, unknown>
  /** The path from which a coach can load the stored record. */
  path: (value: TypedValue) => string
  /**
   * Returns the number of the value in a record of the server, or null if the record doesn't belong to this
   * value.
   */
  read: (record: Record<string, unknown>, value: TypedValue) => number | null
}

const MIN_WEIGHT_KG = 50

const readDiaryPath: RecordKind['path'] = ({ subject }) =>
  `/coach/diary?athleteId=${subject.athleteId}&entryDate=${subject.planDay}`

const RECORD_KINDS: Record<WriteKind, RecordKind> = {
  readiness: {
    build: ({ number, entryDate }) => ({
      ...GOOD_MORNING,
      entryDate,
      bodyWeight: MIN_WEIGHT_KG + number,
      observationContext: { observedAt: null, trainingRelation: 'unknown' },
    }),
    path: ({ subject, entryDate }) => `/coach/athletes/${subject.athleteId}/readiness?entryDate=${entryDate}`,
    read: (record, { entryDate }) =>
      record['entryDate'] === entryDate ? Number(record['bodyWeight']) - MIN_WEIGHT_KG : null,
  },
  'device-health': {
    build: value => ({
      entryDate: value.entryDate,
      provider: 'apple-health',
      sourceDevice: formatMark(value),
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
      notes: formatMark(value),
      setsCompleted: null,
      repsCompleted: null,
      weightKg: null,
      durationMinutes: null,
      rpe: null,
    }),
    path: ({ subject }) =>
      `/coach/athletes/${subject.athleteId}/execution?scope=all&entryDate=${subject.planDay}`,
    read: (record, value) => readMark(record['notes'], value),
  },
  'coach-diary': {
    build: value => ({
      athleteId: value.subject.athleteId,
      assignedPlanId: value.subject.assignedPlanId,
      entryDate: value.subject.planDay,
      scope: 'day',
      notes: formatMark(value),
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
          message: formatMark(value),
        }),
        assignedBlockIds: [blockId],
        assignedExerciseIds: [],
      }
    },
    path: readDiaryPath,
    read: (record, value) => {
      const blockIds = record['assignedBlockIds']
      const isSameReport = Array.isArray(blockIds) && blockIds.includes(value.subject.blockIds[value.day])
      const response = parseCoachDiaryResponse(String(record['notes']))
      return isSameReport && response ? readMark(response.message, value) : null
    },
  },
}

export function buildBody(kind: WriteKind, value: TypedValue): Record<string, unknown> {
  return RECORD_KINDS[kind].build(value)
}

/**
 * Returns the numbers of all values that the server has stored for the record of `value`, newest first. A
 * value that was stored twice appears twice.
 */
export async function readNumbers(
  kind: WriteKind,
  value: TypedValue,
  get: (path: string) => Promise<unknown>,
): Promise<number[]> {
  const { path, read } = RECORD_KINDS[kind]
  const response = await get(path(value))
  const records = Object.values(isRecord(response) ? response : {}).flat()
  return records
    .filter(isRecord)
    .sort((first, second) => compareText(String(second['updatedAt']), String(first['updatedAt'])))
    .map(record => read(record, value))
    .filter(number => number !== null)
}

/**
 * Returns a text by which `readMark` recognizes the value in a stored record. It contains the date, because
 * other schedules use the same numbers.
 */
function formatMark({ number, entryDate }: TypedValue): string {
  return `№${number} ${entryDate}`
}

function readMark(text: unknown, { entryDate }: TypedValue): number | null {
  const [, number, day] = /^№(\d+) (.+)$/.exec(String(text)) ?? []
  return day === entryDate ? Number(number) : null
}
