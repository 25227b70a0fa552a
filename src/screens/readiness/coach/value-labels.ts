import type { CoachReadinessChartDefinition } from './chart-definitions'
import { shouldRenderCoachMetricValueLabel } from './chart-rules'

interface PositionedText {
  x: number
  y: number
  text: string
}

interface ValueLabel extends PositionedText {
  anchor: 'start' | 'middle' | 'end'
}

/** Limits for the labels, so that they stay inside the SVG. */
const FIRST_X = 42
const LAST_X = 282
const TOP = 11
const ABOVE_POINT = 8
/** The width of a digit in a wide font. */
const DIGIT_WIDTH = 7
const POINT_WIDTH = 3
const LINE_HEIGHT = 10

/** Returns the labels above their points. Leaves out labels that would cover the axis or a newer label. */
export function placeValueLabels(
  points: readonly PositionedText[],
  ticks: readonly Omit<PositionedText, 'x'>[],
  definition: Pick<CoachReadinessChartDefinition, 'hasValueLabels'>,
): ValueLabel[] {
  const occupiedBoxes = ticks.map(({ text, y }) => getBox({ anchor: 'start', text, x: 0, y: y + 3 }))
  const labels: ValueLabel[] = []
  for (const [index, point] of [...points.entries()].reverse()) {
    if (!shouldRenderCoachMetricValueLabel(index, points.length, definition)) continue
    const label = placeLabel(point)
    const box = getBox(label)
    if (occupiedBoxes.some(other => isOverlapping(box, other))) continue
    occupiedBoxes.push(box)
    labels.unshift(label)
  }
  return labels
}

function placeLabel({ text, x, y }: PositionedText): ValueLabel {
  const anchor = x < FIRST_X ? 'end' : x > LAST_X ? 'start' : 'middle'
  return { anchor, text, x: Math.min(Math.max(x, FIRST_X), LAST_X), y: Math.max(TOP, y - ABOVE_POINT) }
}

function getBox({ anchor, text, x, y }: ValueLabel) {
  const width = text.replace('.', '').length * DIGIT_WIDTH + (text.includes('.') ? POINT_WIDTH : 0)
  const left = { start: x, middle: x - width / 2, end: x - width }[anchor]
  return { left, right: left + width, y }
}

type Box = ReturnType<typeof getBox>

function isOverlapping(box: Box, other: Box): boolean {
  return box.left < other.right && other.left < box.right && Math.abs(box.y - other.y) < LINE_HEIGHT
}
