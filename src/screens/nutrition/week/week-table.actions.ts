/*
 * Turns pasted or uploaded table text into day drafts in three steps. `readFile` or `typeText`
 * stores the text and discards the old preview, `check` parses the text into a preview, and
 * `apply` builds drafts from that preview. All steps share `importText` and `importPreview` in the
 * week state, so a preview always has to be dropped when its text changes.
 */
import { toFriendlyError } from '../../../lib/friendly-error'
import { createNutritionDraftEntityId } from '../../../lib/nutrition/day/day-rules'
import {
  checkNutritionTable,
  nutritionDraftFromTable,
  readNutritionTableFile,
} from '../../../lib/nutrition/week/menu-table'
import { getNutritionWeekDayToReplace } from '../../../lib/nutrition/week/week-days'
import type { MobileApp } from '../../app/mobile-app'

/** Imports menus for the open week from a table. The coach sees a preview before anything changes. */
export class WeekTableActions {
  constructor(private readonly app: MobileApp) {}

  async readFile(file: File | undefined): Promise<void> {
    const { app } = this
    if (!file) return
    const owner = app.captureSignedInUser()
    const sequence = app.nutrition.nutritionWeekSequence
    // Reading the file is asynchronous. If the user or the week sequence has changed meanwhile,
    // both the text and any error are discarded, so they don't appear in another week.
    const isSameWeek = (): boolean => owner.isCurrent() && sequence === app.nutrition.nutritionWeekSequence
    try {
      const importText = await readNutritionTableFile(file)
      if (!isSameWeek()) return
      app.nutrition.week.changeWeek({ importPreview: null, importText })
      app.update({ error: null })
    } catch (error) {
      if (isSameWeek()) app.refuse(toFriendlyError(error))
    }
  }

  /**
   * Stores the text and removes the preview of the previous text. Called at every keystroke, so it doesn't
   * render.
   */
  typeText(importText: string): void {
    this.app.nutrition.week.changeWeek({ importPreview: null, importText })
    this.app.root.querySelector('[data-nutrition-import-preview-result]')?.remove()
  }

  check(): void {
    const { app } = this
    const { importText, workspace } = app.nutrition.nutritionUi.week
    if (!workspace) return
    const importPreview = checkNutritionTable(importText, workspace.startDate)
    app.nutrition.week.changeWeek({ importPreview })
    app.render()
  }

  apply(): void {
    const { app } = this
    const preview = app.nutrition.nutritionUi.week.importPreview
    // Capturing the open form comes last in this condition, so it happens only for a preview
    // without errors. If storing fails, the import stops.
    if (!preview || preview.errors.length > 0 || !app.nutrition.week.captureActiveNutritionWeek()) return
    const week = app.nutrition.week.getOpenWeek()
    try {
      // A date without a replaceable day is left out: three dates, one of them without a
      // destination, give two drafts. `applyNutritionWeekDays` ignores an empty list and asks
      // before it overwrites menus.
      const drafts = preview.dates.flatMap(date => {
        const destination = getNutritionWeekDayToReplace(week, date)
        const createId = (): string => createNutritionDraftEntityId('item')
        return destination ? [nutritionDraftFromTable(preview.rows, destination, createId)] : []
      })
      app.nutrition.week.applyNutritionWeekDays(drafts)
    } catch (error) {
      app.refuse(toFriendlyError(error))
    }
  }
}
