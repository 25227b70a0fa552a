interface PositionedText {
  x: number
  y: number
  text: string
}

export interface ValueLabel extends PositionedText {
  /** The index of the labeled point. */
  index: number
}

/** Limits for the centers of the labels, so that they stay between the axis and the edge of the SVG. */
const FIRST_X = 42
const LAST_X = 282
/** The width of a digit in a wide font. */
const DIGIT_WIDTH = 7
const POINT_WIDTH = 3
const TEXT_HEIGHT = 8
const GAP = 5

/**
 * Returns labels for the first, lowest, highest and latest value. Each label is above or below the line, on the
 * side that is closer to its point. Leaves out labels that would cover another label, the axis or the dates,
 * which begin at `datesTop`.
 */
export function placeValueLabels(
  points: readonly PositionedText[],
  ticks: readonly Omit<PositionedText, 'x'>[],
  datesTop: number,
): ValueLabel[] {
  const heights = points.map(({ y }) => y)
  // The most important label is the first, because it gets its place before the others.
  const indexes = [
    points.length - 1,
    0,
    heights.indexOf(Math.min(...heights)),
    heights.indexOf(Math.max(...heights)),
  ]
  const occupiedBoxes = ticks.map(({ text, y }) => getBox({ text, x: getWidth(text) / 2, y: y + 3 }))
  return [...new Set(indexes)].flatMap(index => {
    const label = listLabelPositions(points, index).find(
      position => position.y < datesTop && !occupiedBoxes.some(box => isOverlapping(box, getBox(position))),
    )
    if (label) occupiedBoxes.push(getBox(label))
    return label ? [{ ...label, index }] : []
  })
}

/** Returns the positions above and below the line, the one closer to the point first. */
function listLabelPositions(points: readonly PositionedText[], index: number): PositionedText[] {
  const point = points[index]
  if (!point) return []
  const { text } = point
  const x = Math.min(Math.max(point.x, FIRST_X), LAST_X)
  const { left, right } = getBox({ text, x, y: 0 })
  const lineHeights = [
    point.y,
    ...points.filter(other => other.x > left && other.x < right).map(({ y }) => y),
    ...points.slice(1).flatMap((end, previous) => {
      const start = points[previous] ?? end
      return [left, right]
        .filter(edge => edge > start.x && edge < end.x)
        .map(edge => start.y + ((end.y - start.y) * (edge - start.x)) / (end.x - start.x))
    }),
  ]
  const above = Math.min(...lineHeights) - GAP
  const below = Math.max(...lineHeights) + GAP + TEXT_HEIGHT
  const positions = [above, below].map(y => ({ text, x, y }))
  return point.y - above <= below - TEXT_HEIGHT - point.y ? positions : positions.reverse()
}

function getWidth(text: string): number {
  return text.replace('.', '').length * DIGIT_WIDTH + (text.includes('.') ? POINT_WIDTH : 0)
}

function getBox({ text, x, y }: PositionedText) {
  const width = getWidth(text)
  return { left: x - width / 2, right: x + width / 2, top: y - TEXT_HEIGHT, bottom: y }
}

type Box = ReturnType<typeof getBox>

function isOverlapping(box: Box, other: Box): boolean {
  return (
    box.left < other.right &&
    other.left < box.right &&
    box.top < other.bottom + 1 &&
    other.top < box.bottom + 1
  )
}
