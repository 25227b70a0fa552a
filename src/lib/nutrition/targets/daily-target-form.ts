import type {
  NutritionDailyTargetInput,
  NutritionNutrientKey,
  NutritionReferenceBodyMass,
} from '../../../types/nutrition'
import { parseNumber, readString } from '../../forms'
import { validateNutritionDailyTargetInputForMobile } from './daily-targets'

type DailyTargetFormResult = { ok: true; input: NutritionDailyTargetInput } | { ok: false; error: string }

/** Returns the key under which the unsaved input of the form is stored. */
export function getDailyTargetFormKey(athleteId: string, date: string): string {
  return `daily-target ${athleteId} ${date}`
}

/** Reads a daily target from its form. Returns an error message if a field is invalid. */
export function captureNutritionDailyTargetForm(form: HTMLFormElement): DailyTargetFormResult {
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
      carbohydrateG: readNutrient(form, 'carbohydrateG'),
      energyKcal: readNutrient(form, 'energyKcal'),
      fatG: readNutrient(form, 'fatG'),
      fiberG: readOptionalNutrient(form, 'fiberG'),
      proteinG: readNutrient(form, 'proteinG'),
      sodiumMg: readOptionalNutrient(form, 'sodiumMg'),
    },
  }
  const error = validateNutritionDailyTargetInputForMobile(input)
  return error === null ? { ok: true, input } : { ok: false, error }
}

function readNutrient(form: HTMLFormElement, key: NutritionNutrientKey): number {
  return parseNumber(readString(form, key)) ?? Number.NaN
}

/**
 * Returns null for an empty field. An invalid number becomes NaN and causes an error, so that it is not
 * mistaken for an empty field.
 */
function readOptionalNutrient(form: HTMLFormElement, key: NutritionNutrientKey): number | null {
  return readString(form, key) ? readNutrient(form, key) : null
}

function readBodyMass(form: HTMLFormElement): NutritionReferenceBodyMass | 'incomplete' | null {
  const weight = readString(form, 'referenceBodyMass.valueKg')
  const observedDate = readString(form, 'referenceBodyMass.observedDate')
  const source = readString(form, 'referenceBodyMass.source')
  if (!weight && !observedDate) return null
  if (!weight || !observedDate || !source) return 'incomplete'
  return { observedDate, source, valueKg: parseNumber(weight) ?? Number.NaN }
}
