/*
 * Stores each daily target as one record with a list of versions, newest first. A target begins
 * with draft version 1, and a later edit adds another draft instead of overwriting the old one.
 * Publishing and cancelling change statuses and `publishedVersion`, while `currentVersion` grows
 * only when a draft is added. Routes for an existing target first compare `expectedVersion` with
 * `currentVersion`, then build a changed copy and save it. The helpers keep at most one draft and
 * one published version by marking the replaced one as superseded.
 */
import { type Context, Hono } from 'hono'
import { createId } from '../../../src/lib/ids'
import { NUTRITION_RECIPE_NUTRIENT_MAXIMUMS } from '../../../src/lib/nutrition/nutrients'
import { containsUnsafeNutritionText } from '../../../src/lib/nutrition/safety/unsafe-text'
import { hasLocalMaximumDecimals } from '../../../src/lib/nutrition/type-guards'
import {
  NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS,
  NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS,
} from '../../../src/lib/nutrition/vocabulary'
import type {
  NutritionDailyTargetValues,
  NutritionNutrientKey,
  NutritionReferenceBodyMass,
} from '../../../src/types/nutrition'
import { type AuthenticatedEnv, requireCoach, requireTeamAthleteId } from '../../access'
import { Refusal } from '../../http-error'
import { type Input, readInput } from '../../input'
import { type Records, requireCurrentVersion, type ServerTarget } from '../../records'
import type { Server } from '../../server'

const DAY_CONTEXTS = NUTRITION_DAILY_TARGET_CONTEXT_OPTIONS.map(({ value }) => value)
const WEIGHT_SOURCES = NUTRITION_DAILY_TARGET_REFERENCE_SOURCE_OPTIONS.map(({ value }) => value)
const MAX_NOTE_LENGTH = 500

/**
 * Lets coaches set how much energy and which nutrients an athlete should eat on a day. Athletes see only
 * published targets.
 */
export function nutritionTargetRoutes({ records, respondIdempotently }: Server): Hono<AuthenticatedEnv> {
  const routes = new Hono<AuthenticatedEnv>()

  routes.post('/nutrition/daily-targets', async c => {
    requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => ({ target: createTarget(records, input) }))
  })

  routes.post('/nutrition/daily-targets/:targetId/versions', async c => {
    requireCoach(c)
    const input = await readInput(c)
    return respondIdempotently(c, () => ({
      target: saveNextVersion(records, requireUnchangedTarget(c, records, input), input),
    }))
  })

  // Both actions need the same checks and differ only in the function that builds the changed
  // target. Those functions save nothing themselves.
  for (const [action, change] of [
    ['publish', withPublishedVersion],
    ['cancel', withCancelledVersion],
  ] as const) {
    routes.post(`/nutrition/daily-targets/:targetId/versions/:versionId/${action}`, async c => {
      requireCoach(c)
      const input = await readInput(c)
      // The body was awaited before, so this callback runs without a pause between the version
      // check and the save.
      return respondIdempotently(c, () => {
        // `expectedVersion` is compared with the newest version of the target, not with the
        // version in the path. Withdrawing version 1 while version 2 exists therefore needs 2.
        const target = requireUnchangedTarget(c, records, input)
        const version = target.versions.find(({ id }) => id === c.req.param('versionId'))
        if (!version) throw new Refusal(404, 'Version was not found in this daily target')
        return { target: records.save('nutrition-target', change(target, version)) }
      })
    })
  }

  return routes
}

type TargetVersion = ServerTarget['versions'][number]

/** Returns the target from the URL path. Throws a 409 if it has changed since the coach loaded it. */
function requireUnchangedTarget(c: Context, records: Records, input: Input): ServerTarget {
  const target = records.find('nutrition-target', c.req.param('targetId') ?? '')
  if (!target) throw new Refusal(404, 'Daily target was not found')
  // The range starts at 1 because a saved target has at least one version.
  requireCurrentVersion(target.currentVersion, input.integer('expectedVersion', 1, 1_000_000))
  return target
}

function createTarget(records: Records, input: Input): ServerTarget {
  const athleteId = requireTeamAthleteId(input.text('athleteId'), records)
  const targetDate = input.day('targetDate')
  // An athlete has one target per day. A cancelled target still counts, because cancelling keeps
  // the record, so the coach adds a version to it instead.
  if (records.list('nutrition-target', { athleteId, day: targetDate }).length > 0) {
    throw new Refusal(409, 'У спортсмена уже есть цель на этот день. Обновите данные и измените её.')
  }
  const target = { id: createId('target'), athleteId, targetDate }
  // Starting from 0 gives the first draft version 1. Nothing is stored until `saveNextVersion` has
  // read all fields, so invalid input leaves no empty target behind.
  return saveNextVersion(
    records,
    { ...target, currentVersion: 0, publishedVersion: null, versions: [] },
    input,
  )
}

/**
 * Adds the values from the request as the next draft and saves the target. Athletes see the published version
 * until a newer one is published.
 */
function saveNextVersion(records: Records, target: ServerTarget, input: Input): ServerTarget {
  const version = target.currentVersion + 1
  const draft: TargetVersion = {
    id: `${target.id}-v${version}`,
    version,
    status: 'draft',
    dayContext: input.oneOf('dayContext', DAY_CONTEXTS),
    values: readValues(input.inputOrNull('values')),
    referenceBodyMass: readBodyMass(input.inputOrNull('referenceBodyMass'), target.targetDate),
    privateCoachNote: readCoachNote(input),
  }
  // Only an unpublished draft is replaced here. With version 1 published and version 2 a draft,
  // saving version 3 supersedes version 2 and leaves version 1 visible to the athlete.
  const earlierVersions = withReplacedStatus(target, 'draft', 'superseded')
  return records.save('nutrition-target', {
    ...target,
    currentVersion: version,
    versions: [draft, ...earlierVersions],
  })
}

function withPublishedVersion(target: ServerTarget, { version, status }: TargetVersion): ServerTarget {
  // Older drafts are superseded when a new one is saved, so the only version that can pass this
  // check is the newest.
  if (status !== 'draft') throw new Refusal(409, 'Эту версию цели нельзя опубликовать: она уже не черновик.')
  // This must run before the new version is marked as published, or it would supersede that one
  // too.
  const versions = withReplacedStatus(target, 'published', 'superseded')
  return {
    ...target,
    publishedVersion: version,
    versions: versions.map(old => (old.version === version ? { ...old, status: 'published' } : old)),
  }
}

function withCancelledVersion(target: ServerTarget, { version, status }: TargetVersion): ServerTarget {
  if (status !== 'draft' && status !== 'published')
    throw new Refusal(409, 'Эта версия цели уже не действует.')
  return {
    ...target,
    publishedVersion: status === 'published' ? null : target.publishedVersion,
    versions: target.versions.map(old => (old.version === version ? { ...old, status: 'cancelled' } : old)),
  }
}

function withReplacedStatus(
  { versions }: ServerTarget,
  status: string,
  replacement: string,
): TargetVersion[] {
  // Returns a new list and copies the versions it changes, so the target passed in stays as it
  // was.
  return versions.map(version => (version.status === status ? { ...version, status: replacement } : version))
}

function readValues(values: Input | null): NutritionDailyTargetValues {
  if (!values) throw new Refusal(400, 'values is required')
  return {
    energyKcal: readRequiredNutrient(values, 'energyKcal'),
    proteinG: readRequiredNutrient(values, 'proteinG'),
    carbohydrateG: readRequiredNutrient(values, 'carbohydrateG'),
    fatG: readRequiredNutrient(values, 'fatG'),
    fiberG: readOptionalNutrient(values, 'fiberG'),
    sodiumMg: readOptionalNutrient(values, 'sodiumMg'),
  }
}

function readRequiredNutrient(values: Input, key: NutritionNutrientKey): number {
  const value = readOptionalNutrient(values, key)
  // Catches both null and 0, because the range check in `readOptionalNutrient` lets 0 through.
  if (!value) throw new Refusal(400, `${key} must be above 0`)
  return value
}

function readOptionalNutrient(values: Input, key: NutritionNutrientKey): number | null {
  // Null is kept apart from 0: a coach may leave a nutrient open or set it to zero. Values such as
  // 140.5 pass, while 250.0005 has four decimals and gets a 400.
  const value = values.numberOrNull(key, 0, NUTRITION_RECIPE_NUTRIENT_MAXIMUMS[key])
  if (value !== null && !hasLocalMaximumDecimals(value, 3)) {
    throw new Refusal(400, `${key} must have at most 3 decimals`)
  }
  return value
}

function readBodyMass(mass: Input | null, targetDate: string): NutritionReferenceBodyMass | null {
  // The body weight is optional as a whole, but once it is given, its value, date and source are
  // all read and checked.
  if (!mass) return null
  const valueKg = mass.number('valueKg', 20, 250)
  if (!hasLocalMaximumDecimals(valueKg, 2)) throw new Refusal(400, 'valueKg must have at most 2 decimals')
  const observedDate = mass.day('observedDate')
  // Dates in the form 2026-04-02 sort as text in calendar order, so comparing strings is enough. A
  // weight from the day of the target itself is accepted.
  if (observedDate > targetDate) throw new Refusal(400, 'observedDate cannot be after the day of the target')
  return { valueKg, observedDate, source: mass.oneOf('source', WEIGHT_SOURCES) }
}

function readCoachNote(input: Input): string | null {
  const note = input.optionalText('privateCoachNote', MAX_NOTE_LENGTH)
  if (containsUnsafeNutritionText(note)) {
    throw new Refusal(
      400,
      'Заметка содержит небезопасное ограничение воды, автоматическую сгонку веса или медицинское обещание.',
    )
  }
  // An empty note is stored as null, so there is one way to say that no note exists.
  return note || null
}
