import { html, type Markup } from '../../lib/markup'
import {
  cleanAssignedPlanNotes,
  formatAssignedPlanTargets,
  getAssignedPlanDisplay,
  type Prescription,
} from '../../lib/training/plans/assigned-plan-display'
import { getRepeatedSingleExerciseBlock, getSortedBlockExercises } from '../../lib/training/plans/plan-rows'
import type { AssignedBlock, AssignedExercise, AssignedSession } from '../../types/training'
import { renderTrainingTextWithAbbreviationHints as renderTrainingText } from './abbreviation-hints'

/** Notes that are already shown above this part of the plan. They are not repeated. */
type CommonNotes = readonly (string | null | undefined)[]

/** Renders the planned blocks and exercises of a session with their targets. */
export function renderPlanTable(session: AssignedSession, dayNotes = ''): Markup {
  return renderTable('plan-table', session, dayNotes)
}

/** Like `renderPlanTable`, but for a session that is trained and reported as a whole. */
export function renderUnifiedSessionPlanTable(session: AssignedSession, dayNotes = ''): Markup {
  return renderTable('plan-table is-unified', session, dayNotes)
}

export function renderPlanBlock(block: AssignedBlock, dayNotes = ''): Markup {
  const exercises = getSortedBlockExercises(block)
  if (exercises.length === 0) {
    return html`<tbody class="plan-block">
      <tr><th scope="row">${renderTrainingText(block.name)}</th><td class="plan-work">${renderAssignedPrescription(block, [dayNotes])}</td></tr>
    </tbody>`
  }
  return html`<tbody class="plan-block">
    ${renderBlockRows(block, dayNotes)}
    ${exercises.map(exercise => renderPlanExerciseRow(exercise, [dayNotes, block.notes]))}
  </tbody>`
}

export function renderPlanExerciseRow(exercise: AssignedExercise, commonNotes: CommonNotes = []): Markup {
  return html`<tr data-plan-exercise="${exercise.id}">
    <th scope="row">${renderTrainingText(exercise.name)}</th>
    <td class="plan-work">${renderAssignedPrescription(exercise, commonNotes)}</td>
  </tr>`
}

/** Renders the name, the target and the instructions of a block that is not shown in a table. */
export function renderAssignedPlanBlockContext(block: AssignedBlock, dayNotes = ''): Markup {
  const heading = getBlockHeading(block)
  return html`${
    heading &&
    html`<header class="card-head">
      <h4>${renderTrainingText(heading.name)}</h4>
      ${heading.target && html`<p data-assigned-block-target>${renderValuesWithUnits(heading.target)}</p>`}
    </header>`
  }${renderAssignedPlanInstructions(block.notes, [dayNotes])}`
}

/** Renders the target of a block or exercise, and its notes without those in `commonNotes`. */
export function renderAssignedPrescription(item: Prescription, commonNotes: CommonNotes = []): Markup {
  const { target, notes } = getAssignedPlanDisplay(item, commonNotes)
  return html`<div data-assigned-prescription>${
    target && html`<span data-assigned-target>${renderValuesWithUnits(target)}</span>`
  }${
    notes.length > 0 &&
    html`<span class="visually-hidden">Пояснение к заданию</span>${notes.map(
      note => html`<p data-assigned-instruction>${renderTrainingText(note)}</p>`,
    )}`
  }${!target && notes.length === 0 && '-'}</div>`
}

/**
 * Renders a text such as "4 подх. · 30 кг" so that a line can break only after a dot, not between a number
 * and its unit.
 */
export function renderValuesWithUnits(text: string): Markup {
  const figures = text.split(' · ')
  const last = figures.length - 1
  if (last === 0) return renderTrainingText(text)
  return html`${figures.map(
    (figure, index) =>
      html`<span class="figure-part">${renderTrainingText(figure)}${index < last && ' ·'}</span>${index < last && ' '}`,
  )}`
}

export function renderAssignedPlanInstructions(
  notes: string | null | undefined,
  commonNotes: CommonNotes = [],
): Markup | null {
  const { notes: lines } = getAssignedPlanDisplay({ notes: notes ?? null }, commonNotes)
  if (lines.length === 0) return null
  return html`<div data-assigned-plan-instructions>
    <span class="visually-hidden">Пояснение к блоку</span>
    ${lines.map(line => html`<p>${renderTrainingText(line)}</p>`)}
  </div>`
}

export function renderAssignedPlanDayNotes(notes: string | null | undefined): Markup | null {
  const lines = (notes ?? '')
    .split(/\r\n|\r|\n/)
    .map(cleanAssignedPlanNotes)
    .filter(Boolean)
  if (lines.length === 0) return null
  return html`<div class="muted day-notes">
    <strong>Пояснения к дню</strong>
    ${lines.map(line => html`<p>${renderTrainingText(line)}</p>`)}
  </div>`
}

function renderTable(className: string, { blocks }: AssignedSession, dayNotes: string): Markup {
  return html`<table class="${className}">
    <thead class="visually-hidden"><tr><th scope="col">Блок</th><th scope="col">Объём</th></tr></thead>
    ${blocks.map(block => renderPlanBlock(block, dayNotes))}
  </table>`
}

function renderBlockRows(block: AssignedBlock, dayNotes: string): Markup {
  const heading = getBlockHeading(block)
  const instructions = renderAssignedPlanInstructions(block.notes, [dayNotes])
  return html`${
    heading &&
    html`<tr>
      <th scope="rowgroup" ${!heading.target && 'colspan=2'}>${renderTrainingText(heading.name)}</th>
      ${heading.target && html`<td data-assigned-block-target>${renderValuesWithUnits(heading.target)}</td>`}
    </tr>`
  }${instructions && html`<tr class="plan-block-detail"><td colspan="2">${instructions}</td></tr>`}`
}

/**
 * Returns the name and target to show above the exercises of a block. Returns null if the block has the same
 * name as its only exercise and no target.
 */
function getBlockHeading(block: AssignedBlock): { name: string; target: string } | null {
  const target = formatAssignedPlanTargets(block)
  if (!getRepeatedSingleExerciseBlock(block)) return { name: block.name, target }
  return target ? { name: 'План блока', target } : null
}
