import { onEach, onSubmit } from '../../../lib/hooks'
import type { MobileApp } from '../../app/mobile-app'
import { FORM_CHANGE_EVENTS, hasFormChanges } from '../../common/kept-parts'

const FORM = 'data-nutrition-daily-target-form'

export function bindTargetHooks(app: MobileApp, root: HTMLElement): void {
  onSubmit(root, FORM, form => app.nutrition.targets.saveNutritionDailyTarget(form))
  for (const event of FORM_CHANGE_EVENTS) onEach<HTMLFormElement>(root, FORM, event, lockPublishing)
  onEach(root, 'data-nutrition-daily-target-action', 'click', ({ dataset }) => {
    const {
      nutritionDailyTargetAction: action,
      nutritionDailyTargetExpectedVersion: expectedVersion = '0',
      nutritionDailyTargetId: targetId,
      nutritionDailyTargetVersionId: versionId,
    } = dataset
    if ((action !== 'publish' && action !== 'cancel') || !targetId || !versionId) return
    app.nutrition.targets.transitionNutritionDailyTarget(action, targetId, versionId, Number(expectedVersion))
  })
}

/** What is published is the stored draft, not the figures that stand in the form: those are to be saved first. */
function lockPublishing(form: HTMLFormElement): void {
  const card = form.closest('[data-nutrition-daily-target-card]')
  const publish = card?.querySelector<HTMLButtonElement>('[data-nutrition-daily-target-action=publish]')
  const reason = card?.querySelector<HTMLElement>('[data-nutrition-daily-target-unsaved]')
  if (!publish || !reason) return
  const isChanged = hasFormChanges(form)
  publish.disabled = isChanged
  reason.hidden = !isChanged
  const save = form.querySelector('fieldset > button')
  save?.classList.toggle('primary-action', isChanged)
  save?.classList.toggle('secondary-action', !isChanged)
}
