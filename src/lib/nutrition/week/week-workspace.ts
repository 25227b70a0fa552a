import type { NutritionCoachDraft } from '../../../types/nutrition-draft'
import type {
  NutritionWeek,
  NutritionWeekIdentity,
  NutritionWeekWorkspace,
} from '../../../types/nutrition-week'
import { areNutritionCoachDraftsEqual } from '../order/order-draft'
import { inheritRestrictions } from '../safety/known-restrictions'
import { createUneditedDay, getNutritionWeekOrder, isSameNutritionMenu } from './week-days'

export function createNutritionWeekWorkspace(week: NutritionWeekIdentity): NutritionWeekWorkspace {
  const { athleteId, canteenId, startDate } = week
  return { athleteId, canteenId, startDate, drafts: {}, mutationIntent: null }
}

/**
 * Adds the menu of a day to the unsaved changes, or removes the day from them if the menu equals the one on
 * the server. Returns the same object if nothing is different.
 */
export function withNutritionWeekDay(
  workspace: NutritionWeekWorkspace,
  response: NutritionWeek | null,
  draft: NutritionCoachDraft,
): NutritionWeekWorkspace {
  const { inheritedRestrictionCodes: inherited = [], serviceDate } = draft
  const storedDraft = workspace.drafts[serviceDate]
  const unedited = createUneditedDay(workspace, response, serviceDate)
  const isBlank = unedited.sourceOrderId === null
  if (isSameNutritionMenu(draft, isBlank ? inheritRestrictions(unedited, inherited) : unedited)) {
    return storedDraft ? withoutNutritionWeekDay(workspace, serviceDate) : workspace
  }
  if (storedDraft && areNutritionCoachDraftsEqual(storedDraft, draft)) return workspace
  return { ...workspace, drafts: { ...workspace.drafts, [serviceDate]: draft } }
}

export function withoutNutritionWeekDay(
  workspace: NutritionWeekWorkspace,
  date: string,
): NutritionWeekWorkspace {
  const { [date]: _removed, ...drafts } = workspace.drafts
  return { ...workspace, drafts }
}

/** Removes the changes that equal the menus on the server. They were saved, but the response was lost. */
export function withoutSavedWeekDays(
  workspace: NutritionWeekWorkspace,
  response: NutritionWeek,
): NutritionWeekWorkspace {
  return Object.values(workspace.drafts).reduce(
    (remaining, draft) => withNutritionWeekDay(remaining, response, draft),
    workspace,
  )
}

/**
 * Returns the workspace after a successful save. Keeps only the days that the coach has changed since `sent`,
 * now based on the saved versions.
 */
export function applySavedNutritionWeek(
  workspace: NutritionWeekWorkspace,
  sent: NutritionWeekWorkspace['drafts'],
  response: NutritionWeek,
): NutritionWeekWorkspace {
  const editedSince = Object.entries(workspace.drafts).filter(
    ([date, draft]) => JSON.stringify(draft) !== JSON.stringify(sent[date]),
  )
  const drafts = Object.fromEntries(editedSince.map(([date, draft]) => [date, rebase(draft, response)]))
  return { ...workspace, drafts, mutationIntent: null }
}

function rebase(draft: NutritionCoachDraft, response: NutritionWeek): NutritionCoachDraft {
  const order = getNutritionWeekOrder(response, draft.serviceDate)
  return order ? { ...draft, baseVersion: order.currentVersion, sourceOrderId: order.id } : draft
}
