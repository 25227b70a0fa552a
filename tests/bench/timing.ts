/** Median times in milliseconds. */
export interface ScreenTime {
  name: string
  render: number
  /** The time that the browser alone needs to replace the page with the finished markup. */
  browserTime: number
}

const SAMPLE_COUNT = 60
const MIN_SAMPLE_MILLISECONDS = 4

const MAX_MEASUREMENTS = 200
/**
 * The number of renders before the measurement starts. JavaScript engines optimize functions only after they
 * have run many times.
 */
const MAX_WARM_UP_RENDERS = 300
/** Time limits for slow screens, which are measured fewer times. */
const MAX_WARM_UP_MILLISECONDS = 1000
const MAX_MEASUREMENT_MILLISECONDS = 1500

/**
 * Returns the median time of each function in milliseconds. The functions are measured alternately, so that
 * other load on the machine affects all of them. Each sample repeats a function until it takes longer than
 * the precision of the clock.
 */
export function medianTimes(...functions: (() => void)[]): number[] {
  const repeats = functions.map(countRepeats)
  const samples: number[][] = functions.map(() => [])
  for (let sample = 0; sample < SAMPLE_COUNT; sample += 1) {
    functions.forEach((work, index) => {
      const times = repeats[index] ?? 1
      samples[index]?.push(timeOf(work, times) / times)
    })
  }
  return samples.map(median)
}

/**
 * Measures a full render, and how long the browser alone needs to replace the page with the same finished
 * markup. Both include the layout of the page.
 */
export async function timeRender(
  name: string,
  root: HTMLElement,
  renderScreen: () => void,
): Promise<ScreenTime> {
  renderScreen()
  const finished = root.innerHTML
  const forceLayout = () => root.getBoundingClientRect()
  const render: number[] = []
  const browserTime: number[] = []
  const start = performance.now()
  for (
    let run = 0;
    run < MAX_WARM_UP_RENDERS && performance.now() - start < MAX_WARM_UP_MILLISECONDS;
    run += 1
  ) {
    renderScreen()
    if (run % 10 === 0) await runPendingEvents()
  }
  const measurementStart = performance.now()
  for (
    let run = 0;
    run < MAX_MEASUREMENTS && performance.now() - measurementStart < MAX_MEASUREMENT_MILLISECONDS;
    run += 1
  ) {
    render.push(
      timeOf(() => {
        renderScreen()
        forceLayout()
      }),
    )
    browserTime.push(
      timeOf(() => {
        root.innerHTML = finished
        forceLayout()
      }),
    )
    renderScreen()
    forceLayout()
    await runPendingEvents()
  }
  return { name, render: median(render), browserTime: median(browserTime) }
}

/**
 * Lets pending events run, as between two renders in the app. Otherwise the `toggle` events of opened
 * sections would keep every old page in memory.
 */
function runPendingEvents(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve))
}

function countRepeats(work: () => void): number {
  for (let times = 1; ; times *= 2) if (timeOf(work, times) >= MIN_SAMPLE_MILLISECONDS) return times
}

export function timeOf(work: () => void, times = 1): number {
  const start = performance.now()
  for (let time = 0; time < times; time += 1) work()
  return performance.now() - start
}

export function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}
