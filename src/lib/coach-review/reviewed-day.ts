/*
 * Converts the untyped payload of a review into a `ReviewedDay` with a fixed shape.
 * `readReviewedDay` accepts any payload, `readPayload` picks out the sections, and the small
 * readers at the end check each value by its type. A value of the wrong type is replaced or
 * dropped, not converted, so one damaged field doesn't affect the others.
 */
import type {
  CoachAiReview,
  CoachDayAiAnalysisBlock,
  CoachDayAiAnalysisContext,
} from '../../types/coach-review'
import { isRecord } from '../guards'
import { memoize } from '../memoize'
import { parseReportedPains } from './reported-pain'

/**
 * The day on which a review is based, as far as the coach's card needs it. It is read from the stored
 * payload, which may be old or damaged. Missing values are null or empty.
 */
export interface ReviewedDay {
  /** Null in old reviews, which contain no analysis. */
  context: ReviewedContext | null
  missing: string[]
  /** The reported pains that the review considers. */
  pains: string[]
  /**
   * Both statuses are passed on unchecked. Code that uses them has to compare or narrow them
   * first.
   */
  executionStatus: unknown
  readinessStatus: unknown
  /**
   * Null means that there is no number, which differs from a load of 0. The delta is read from the
   * payload, not calculated from the other two.
   */
  load: Record<'actual' | 'delta' | 'planned', number | null>
  /**
   * Comes from the plan and not from the analysis, so it can be filled even if `context` is null.
   */
  planBlocks: ReviewedPlanBlock[]
}

interface ReviewedContext
  extends Record<'energySystems' | 'localLoadZones' | 'primaryIntents' | 'technicalFocus', string[]>,
    Pick<CoachDayAiAnalysisContext, 'frameworkVersion'> {
  blocks: ReviewedBlock[]
}

/**
 * `blockName` and `sessionName` lead to the matching `ReviewedPlanBlock`, which calls the first
 * one `name`. There is no id to connect them.
 */
export interface ReviewedBlock
  extends Record<'blockName' | 'contactIntensity' | 'energySystem' | 'intent' | 'sessionName', string>,
    Pick<CoachDayAiAnalysisBlock, 'localZones'> {}

export interface ReviewedPlanBlock {
  name: string
  sessionName: string
  status: string
  actualLoad: number | null
  plannedLoad: number | null
}

/**
 * A payload that is not a record is read like an empty one: the context is null and the lists of
 * missing data and plan blocks are empty.
 */
export function readReviewedDay({ dayPayload }: Pick<CoachAiReview, 'dayPayload'>): ReviewedDay {
  return isRecord(dayPayload) ? readPayload(dayPayload) : readPayload({})
}

const readPayload = memoize((payload: Record<string, unknown>): ReviewedDay => {
  const load = readRecord(payload['load'])
  // Stays null instead of becoming an empty record, so that a review without analysis can be told
  // from one whose analysis is empty.
  const context = isRecord(payload['analysisContext']) ? payload['analysisContext'] : null
  return {
    context: context && readContext(context),
    pains: parseReportedPains([...readTexts(context?.['rules']), ...readTexts(context?.['recoverySignals'])]),
    missing: readTexts(readRecord(payload['dataQuality'])['missing']),
    executionStatus: readRecord(payload['execution'])['status'],
    readinessStatus: readRecord(payload['readiness'])['status'],
    load: {
      actual: readNumber(load['actual']),
      delta: readNumber(load['delta']),
      planned: readNumber(load['planned']),
    },
    planBlocks: readRecords(readRecord(payload['plan'])['blocks']).map(block => ({
      name: readText(block['name']),
      sessionName: readText(block['sessionName']),
      status: readText(block['status']),
      actualLoad: readNumber(block['actualLoad']),
      plannedLoad: readNumber(block['plannedLoad']),
    })),
  }
})

function readContext(context: Record<string, unknown>): ReviewedContext {
  return {
    blocks: readRecords(context['blocks']).map(block => ({
      blockName: readText(block['blockName']),
      contactIntensity: readText(block['contactIntensity']),
      energySystem: readText(block['energySystem']),
      intent: readText(block['intent']),
      localZones: readTexts(block['localZones']),
      sessionName: readText(block['sessionName']),
    })),
    energySystems: readTexts(context['energySystems']),
    frameworkVersion: readText(context['frameworkVersion']),
    localLoadZones: readTexts(context['localLoadZones']),
    primaryIntents: readTexts(context['primaryIntents']),
    technicalFocus: readTexts(context['technicalFocus']),
  }
}

/**
 * Makes nested lookups possible without checks in between: if "execution" is missing, its "status"
 * is simply undefined.
 */
function readRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/**
 * Drops damaged entries and keeps the order of the rest, so an index here may differ from the one
 * in the payload.
 */
function readRecords(value: unknown): Record<string, unknown>[] {
  return Array.isArray(value) ? value.filter(isRecord) : []
}

/**
 * Turns ["Нет сна", 7, null] into ["Нет сна"]. A single text outside an array gives an empty list.
 */
function readTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter(item => typeof item === 'string') : []
}

function readText(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/**
 * Keeps 0, but turns the text "70" into null.
 */
function readNumber(value: unknown): number | null {
  return typeof value === 'number' ? value : null
}
