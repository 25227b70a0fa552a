/** Draws the line charts of the page. No other file knows the component behind them. */
import uPlot from 'uplot'
import { html, setMarkup } from '../../../lib/markup'
import { renderTooFewPoints } from './bars-chart.view'
import { buildMobileChartOptions, drawLatestValue } from './chart-options'
import { findMobileChartPayload, type MobileChartPayload, toLineData } from './chart-payloads'
import { passTouchesAsMouse } from './touch-drag'

const DEFAULT_HEIGHT = 260
const LEAST_HEIGHT = 120

/** A stretch of time that the user has chosen, in Unix seconds. */
interface Zoom {
  min: number
  max: number
}

/**
 * Draws every chart under `root`. After a render its hosts are new: a chart of `before` that shows the same data goes on
 * in its place, and one whose data has changed hands its zoom on. What is left of `before` is destroyed.
 */
export function mountMobileLineCharts(
  root: ParentNode,
  before: readonly MountedLineChart[] = [],
): MountedLineChart[] {
  const charts: MountedLineChart[] = []
  for (const host of root.querySelectorAll<HTMLElement>('[data-line-chart-id]')) {
    const payload = findMobileChartPayload(host.dataset['lineChartId'] ?? '')
    const previous = before.find(chart => chart.name === host.dataset['keep'])
    if (!payload) {
      setMarkup(host, html`<p class="watch-empty-note">График не удалось подготовить.</p>`)
    } else if (payload.x.length < 2 || payload.x.length !== payload.y.length) {
      setMarkup(host, renderTooFewPoints())
    } else if (previous?.shows(payload)) {
      previous.takePlaceOf(host)
      charts.push(previous)
    } else {
      charts.push(new MountedLineChart(host, payload, previous?.zoom))
    }
  }
  for (const chart of before) if (!charts.includes(chart)) chart.destroy()
  return charts
}

/** A chart begins with the first width that its place gets, and follows every later one. */
export class MountedLineChart {
  readonly name: string | undefined
  zoom: Zoom | null
  private readonly plot: HTMLElement | null
  private readonly reset: HTMLButtonElement | null
  private readonly sizes: ResizeObserver
  private chart: uPlot | null = null
  private width = 0
  private frame = 0

  constructor(
    private readonly host: HTMLElement,
    private readonly payload: MobileChartPayload,
    zoom: Zoom | null = null,
  ) {
    this.name = host.dataset['keep']
    this.zoom = zoom
    this.plot = host.querySelector('.mobile-line-plot')
    this.reset = host.querySelector('button')
    this.reset?.addEventListener('click', () => this.chart?.setScale('x', this.wholeTime))
    // However many notices come before the next frame, the chart is drawn once.
    this.sizes = new ResizeObserver(() => {
      this.frame ||= requestAnimationFrame(() => {
        this.frame = 0
        this.fit()
      })
    })
    if (this.plot) this.sizes.observe(this.plot)
    this.fit()
  }

  shows(payload: MobileChartPayload): boolean {
    return JSON.stringify(payload) === JSON.stringify(this.payload)
  }

  takePlaceOf(host: HTMLElement): void {
    host.replaceWith(this.host)
    this.chart?.syncRect(true)
  }

  destroy(): void {
    this.sizes.disconnect()
    cancelAnimationFrame(this.frame)
    this.chart?.destroy()
    this.chart = null
  }

  private fit(): void {
    // Some browsers measure what a closed section holds as if it were open.
    if (!this.plot || this.plot.closest('details:not([open])')) return
    const width = Math.round(this.plot.getBoundingClientRect().width)
    if (width <= 0 || width === this.width) return
    this.width = width
    const height = Math.max(LEAST_HEIGHT, Number(this.host.dataset['lineChartHeight']) || DEFAULT_HEIGHT)
    if (this.chart) this.chart.setSize({ width, height })
    else this.draw(this.plot, width, height)
  }

  private draw(plot: HTMLElement, width: number, height: number): void {
    const { average } = this.payload
    const [times, values] = toLineData(this.payload)
    const zoom = this.zoom
    const chart = new uPlot(
      {
        ...buildMobileChartOptions(this.payload, width, height),
        hooks: {
          draw: [drawn => drawLatestValue(drawn, this.payload)],
          setScale: [() => this.noteZoom()],
        },
      },
      [times, values, ...(average === null ? [] : [times.map(() => average)])],
      plot,
    )
    this.chart = chart
    if (zoom) chart.setScale('x', zoom)
    passTouchesAsMouse(chart.over)
  }

  private noteZoom(): void {
    const { min, max } = this.chart?.scales['x'] ?? {}
    if (min === undefined || max === undefined) return
    const whole = this.wholeTime
    this.zoom = min > whole.min || max < whole.max ? { min, max } : null
    if (this.reset) this.reset.hidden = this.zoom === null
  }

  private get wholeTime(): Zoom {
    const { x } = this.payload
    return { min: x[0] ?? 0, max: x.at(-1) ?? 0 }
  }
}
