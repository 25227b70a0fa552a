import type {
  NutritionDailyTargetInput,
  NutritionNutrientKey,
  NutritionReferenceBodyMass,
} from '../../../types/nutrition'
import { parseNumber, readString } from '../../forms'
import { validateNutritionDailyTargetInputForMobile } from './daily-targets'

type NutritionDailyTargetCapture =
  { ok: true; input: NutritionDailyTargetInput } | { ok: false; error: string }

/** Under this name the phone keeps what is typed and not saved. */
export function nameDailyTargetForm(athleteId: string, date: string): string {
  return `daily-target ${athleteId} ${date}`
}

/** Reads a coach's target from its form, or says what is wrong with it. */
export function captureNutritionDailyTargetForm(form: HTMLFormElement): NutritionDailyTargetCapture {
  const { nutritionDailyTargetAthleteId: athleteId, nutritionDailyTargetDate: targetDate } = form.dataset
  const dayContext = readString(form, 'dayContext')
  if (!athleteId || !targetDate || !dayContext) {
    return { ok: false, error: 'Спортсмен или дата суточной цели уже изменились. Обновите данные.' }
  }
  const referenceBodyMass = readBodyMass(form)
  if (referenceBodyMass === 'incomplete') {
    const error = 'Для референсного веса заполните вес, дату измерения и источник либо оставьте блок пустым.'
    return { ok: false, error }
  }
  const input: NutritionDailyTargetInput = {
    athleteId,
    dayContext,
    privateCoachNote: readString(form, 'privateCoachNote') || null,
    referenceBodyMass,
    targetDate,
    values: {
      carbohydrateG: readRequired(form, 'carbohydrateG'),
      energyKcal: readRequired(form, 'energyKcal'),
      fatG: readRequired(form, 'fatG'),
      fiberG: readOptional(form, 'fiberG'),
      proteinG: readRequired(form, 'proteinG'),
      sodiumMg: readOptional(form, 'sodiumMg'),
    },
  }
  const error = validateNutritionDailyTargetInputForMobile(input)
  return error === null ? { ok: true, input } : { ok: false, error }
}

function readRequired(form: HTMLFormElement, key: NutritionNutrientKey): number {
  return parseNumber(readString(form, key)) ?? Number.NaN
}

/** Nothing typed is no target; a text that is no number must not pass for that. */
function readOptional(form: HTMLFormElement, key: NutritionNutrientKey): number | null {
  return readString(form, key) ? readRequired(form, key) : null
}

function readBodyMass(form: HTMLFormElement): NutritionReferenceBodyMass | 'incomplete' | null {
  const weight = readString(form, 'referenceBodyMass.valueKg')
  const observedDate = readString(form, 'referenceBodyMass.observedDate')
  const source = readString(form, 'referenceBodyMass.source')
  if (!weight && !observedDate) return null
  if (!weight || !observedDate || !source) return 'incomplete'
  return { observedDate, source, valueKg: parseNumber(weight) ?? Number.NaN }
}
