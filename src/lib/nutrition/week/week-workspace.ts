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

/** A day that says what the server has anyway is no change, and leaves. Without a change the workspace stays the same. */
export function rememberNutritionWeekDay(
  workspace: NutritionWeekWorkspace,
  response: NutritionWeek | null,
  draft: NutritionCoachDraft,
): NutritionWeekWorkspace {
  const { inheritedRestrictionCodes: inherited = [], serviceDate } = draft
  const held = workspace.drafts[serviceDate]
  const unedited = createUneditedDay(workspace, response, serviceDate)
  const isBlank = unedited.sourceOrderId === null
  if (isSameNutritionMenu(draft, isBlank ? inheritRestrictions(unedited, inherited) : unedited)) {
    return held ? forgetNutritionWeekDay(workspace, serviceDate) : workspace
  }
  if (held && areNutritionCoachDraftsEqual(held, draft)) return workspace
  return { ...workspace, drafts: { ...workspace.drafts, [serviceDate]: draft } }
}

export function forgetNutritionWeekDay(
  workspace: NutritionWeekWorkspace,
  date: string,
): NutritionWeekWorkspace {
  const { [date]: _forgotten, ...drafts } = workspace.drafts
  return { ...workspace, drafts }
}

/** For a fresh week of the server: a save whose answer was lost has arrived after all. */
export function forgetArrivedDays(
  workspace: NutritionWeekWorkspace,
  response: NutritionWeek,
): NutritionWeekWorkspace {
  return Object.values(workspace.drafts).reduce(
    (left, draft) => rememberNutritionWeekDay(left, response, draft),
    workspace,
  )
}

/** After a save: what was typed meanwhile stays, as a change of what is stored now. */
export function settleSavedWeek(
  workspace: NutritionWeekWorkspace,
  sent: NutritionWeekWorkspace['drafts'],
  response: NutritionWeek,
): NutritionWeekWorkspace {
  const typedSince = Object.entries(workspace.drafts).filter(
    ([date, draft]) => JSON.stringify(draft) !== JSON.stringify(sent[date]),
  )
  const drafts = Object.fromEntries(typedSince.map(([date, draft]) => [date, rebase(draft, response)]))
  return { ...workspace, drafts, mutationIntent: null }
}

function rebase(draft: NutritionCoachDraft, response: NutritionWeek): NutritionCoachDraft {
  const order = getNutritionWeekOrder(response, draft.serviceDate)
  return order ? { ...draft, baseVersion: order.currentVersion, sourceOrderId: order.id } : draft
}
