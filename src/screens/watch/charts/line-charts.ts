/**
 * Draws the line charts when their markup is on the page. This is the only file that calls the chart
 * component.
 */
import uPlot from 'uplot'
import { html, setMarkup } from '../../../lib/markup'
import { renderTooFewSamplesNote } from './bars-chart.view'
import { buildMobileChartOptions, drawLatestValueLabel } from './chart-options'
import { findMobileChartPayload, type MobileChartPayload, toLineDataWithGaps } from './chart-payloads'
import { forwardTouchAsMouseEvents } from './touch-drag'

const DEFAULT_HEIGHT = 260
const MIN_HEIGHT = 120

/** The time range that the user has zoomed into, in Unix seconds. */
interface Zoom {
  min: number
  max: number
}

/**
 * Draws all charts under `root`. Reuses the charts of the previous render (`before`) whose data has not
 * changed. If the data has changed, only the zoom is kept.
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
      setMarkup(host, renderTooFewSamplesNote())
    } else if (previous?.hasPayload(payload)) {
      previous.replaceHost(host)
      charts.push(previous)
    } else {
      charts.push(new MountedLineChart(host, payload, previous?.zoom))
    }
  }
  for (const chart of before) if (!charts.includes(chart)) chart.destroy()
  return charts
}

/** A chart on the page. It is drawn when its element becomes visible, and follows changes of the width. */
export class MountedLineChart {
  readonly name: string | undefined
  zoom: Zoom | null
  private readonly plot: HTMLElement | null
  private readonly resetButton: HTMLButtonElement | null
  private readonly resizeObserver: ResizeObserver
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
    this.resetButton = host.querySelector('button')
    this.resetButton?.addEventListener('click', () => this.chart?.setScale('x', this.fullTimeRange))
    // Updates the size only once per frame, however often it changes.
    this.resizeObserver = new ResizeObserver(() => {
      this.frame ||= requestAnimationFrame(() => {
        this.frame = 0
        this.updateSize()
      })
    })
    if (this.plot) this.resizeObserver.observe(this.plot)
    this.updateSize()
  }

  hasPayload(payload: MobileChartPayload): boolean {
    return JSON.stringify(payload) === JSON.stringify(this.payload)
  }

  replaceHost(host: HTMLElement): void {
    host.replaceWith(this.host)
    this.chart?.syncRect(true)
  }

  destroy(): void {
    this.resizeObserver.disconnect()
    cancelAnimationFrame(this.frame)
    this.chart?.destroy()
    this.chart = null
  }

  private updateSize(): void {
    // Doesn't draw in a collapsed section, because some browsers return a width for it although it is
    // invisible.
    if (!this.plot || this.plot.closest('details:not([open])')) return
    const width = Math.round(this.plot.getBoundingClientRect().width)
    if (width <= 0 || width === this.width) return
    this.width = width
    const height = Math.max(MIN_HEIGHT, Number(this.host.dataset['lineChartHeight']) || DEFAULT_HEIGHT)
    if (this.chart) this.chart.setSize({ width, height })
    else this.draw(this.plot, width, height)
  }

  private draw(plot: HTMLElement, width: number, height: number): void {
    const { average } = this.payload
    const [times, values] = toLineDataWithGaps(this.payload)
    const zoom = this.zoom
    const chart = new uPlot(
      {
        ...buildMobileChartOptions(this.payload, width, height),
        hooks: {
          draw: [drawn => drawLatestValueLabel(drawn, this.payload)],
          setScale: [() => this.updateZoom()],
        },
      },
      [times, values, ...(average === null ? [] : [times.map(() => average)])],
      plot,
    )
    this.chart = chart
    if (zoom) chart.setScale('x', zoom)
    forwardTouchAsMouseEvents(chart.over)
  }

  private updateZoom(): void {
    const { min, max } = this.chart?.scales['x'] ?? {}
    if (min === undefined || max === undefined) return
    const fullRange = this.fullTimeRange
    this.zoom = min > fullRange.min || max < fullRange.max ? { min, max } : null
    if (this.resetButton) this.resetButton.hidden = this.zoom === null
  }

  private get fullTimeRange(): Zoom {
    const { x } = this.payload
    return { min: x[0] ?? 0, max: x.at(-1) ?? 0 }
  }
}
