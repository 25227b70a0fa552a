// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { html, setMarkup } from '../../../lib/markup'
import { type MobileChartPayload, renderMobileLineChart, resetMobileChartPayloads } from './chart-payloads'
import { type MountedLineChart, mountMobileLineCharts } from './line-charts'

/** A chart component that draws nothing and records its calls. */
const component = vi.hoisted(() => {
  // Defined inside `vi.hoisted`, because `vi.mock` is moved above the imports and its factory
  // needs this class by then.
  class FakePlot {
    scales = { x: { min: 0, max: 0 } }
    over = document.createElement('div')
    constructor(
      readonly options: { hooks: { setScale: (() => void)[] } },
      readonly data: number[][],
      place: HTMLElement,
    ) {
      drawn.push(this)
      // Gives each chart an element of its own, so that a test can tell a reused chart from a
      // redrawn one.
      place.append(document.createElement('canvas'))
    }
    setScale(_: string, range: { min: number; max: number }) {
      // The range must be stored before the hooks run, because the chart reads `scales.x` in its
      // `setScale` hook to update the zoom and the reset button.
      this.scales.x = range
      for (const tell of this.options.hooks.setScale) tell()
    }
    setSize = vi.fn()
    syncRect = vi.fn()
    destroy = vi.fn()
  }
  const drawn: FakePlot[] = []
  return { FakePlot, drawn }
})
vi.mock('uplot', () => ({ default: component.FakePlot }))

/**
 * Read at each measurement, so a test can change it to simulate a resize.
 */
let width = 300
/**
 * Calls the callback of the observer that was created last.
 */
let noticeSize = () => {}
let charts: MountedLineChart[] = []

beforeEach(() => {
  // Empties the array instead of replacing it, because `FakePlot` keeps pushing to this same one.
  component.drawn.length = 0
  charts = []
  width = 300
  vi.spyOn(HTMLElement.prototype, 'getBoundingClientRect').mockImplementation(
    () => new DOMRect(0, 0, width, 0),
  )
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(notice: () => void) {
        noticeSize = notice
      }
      observe() {}
      disconnect() {}
    },
  )
})

const pulse: MobileChartPayload = {
  x: [0, 60, 120],
  y: [60, 70, 80],
  average: 70,
  lower: 40,
  upper: 120,
  label: 'Пульс',
  title: 'График пульса',
  color: '#0f766e',
  format: 'integer',
}

/**
 * Follows the order of a real render: clear the old data, build the markup, which registers the
 * new data, then mount with the charts of the previous render.
 */
function draw(payload: MobileChartPayload, isOpen = true): void {
  resetMobileChartPayloads()
  const page = html`<details ${isOpen && html`open`}>${renderMobileLineChart(payload, 'is-pulse', 274)}</details>`
  setMarkup(document.body, page)
  charts = mountMobileLineCharts(document.body, charts)
}

/**
 * Callbacks run in the order of their requests, so a resize requested earlier is done when this
 * resolves.
 */
const nextFrame = () => new Promise(requestAnimationFrame)
const find = (selector: string) => document.querySelector<HTMLElement>(selector)

it('draws a chart when its section is opened, and resizes it at most once per frame', async () => {
  draw(pulse, false)
  expect(component.drawn).toHaveLength(0)

  find('details')?.setAttribute('open', '')
  // The first notice requests a frame, and the other nine find it pending and do nothing.
  for (let notice = 0; notice < 10; notice += 1) noticeSize()
  await nextFrame()
  expect(component.drawn).toHaveLength(1)

  width = 320
  for (let notice = 0; notice < 10; notice += 1) noticeSize()
  await nextFrame()
  expect(component.drawn[0]?.setSize.mock.calls).toEqual([[{ width: 320, height: 274 }]])

  // Destroys the chart twice. The second call must not reach the component, which the chart has
  // let go of by then.
  for (const chart of [...charts, ...charts]) chart.destroy()
  expect(component.drawn[0]?.destroy).toHaveBeenCalledOnce()
})

it('reuses the chart if a render has not changed its data, and keeps the zoom if it has', () => {
  draw(pulse)
  const canvas = find('canvas')
  component.drawn[0]?.setScale('x', { min: 30, max: 90 })
  // The copy is a new object with equal content, so reuse must depend on the content and not on
  // identity.
  for (let refresh = 0; refresh < 20; refresh += 1) draw({ ...pulse })
  expect(find('canvas')).toBe(canvas)
  expect([component.drawn.length, charts.length]).toEqual([1, 1])

  // Title and start time are unchanged, so the new chart finds its predecessor by name and takes
  // over its zoom, although the data differs.
  draw({ ...pulse, x: [0, 60, 120, 180], y: [60, 70, 80, 90] })
  expect(find('[data-line-chart-id]')?.dataset['lineChartId']).toBe('chart-1')
  expect(component.drawn[0]?.destroy).toHaveBeenCalledOnce()
  expect(component.drawn[1]?.scales.x).toEqual({ min: 30, max: 90 })

  find('button')?.click()
  // The full range now ends at 180, the last timestamp of the new data. Reaching it clears the
  // zoom and hides the button.
  expect(component.drawn[1]?.scales.x).toEqual({ min: 0, max: 180 })
  expect(find('button')?.hidden).toBe(true)
})

it('shows a note instead of a chart if there are too few samples or no data', () => {
  draw({ ...pulse, x: [0], y: [60] })
  expect(document.body.textContent).toContain('Недостаточно точек для графика.')
  resetMobileChartPayloads()
  draw(pulse)
  // Empties the store after the markup was built, so the id in the page no longer leads to any
  // data.
  resetMobileChartPayloads()
  expect(mountMobileLineCharts(document.body)).toEqual([])
  expect(document.body.textContent).toContain('График не удалось подготовить.')
})
