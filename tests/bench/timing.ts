export interface ScreenTime {
  name: string
  render: number
  floor: number
}

const SAMPLES = 60
const SAMPLE_MILLISECONDS = 4

const TURNS = 200
/** Renders before the first that counts: the engine compiles what runs often. */
const WARM_UP = 300
/** A screen that takes long to draw has fewer turns, and needs no more. */
const WARM_UP_MILLISECONDS = 1000
const TURNS_MILLISECONDS = 1500

/**
 * The median time of each piece of work, in milliseconds. The pieces take turns, so that a busy moment of the
 * machine touches all of them, and each sample lasts longer than the clock is coarse.
 */
export function medianTimes(...pieces: (() => void)[]): number[] {
  const repeats = pieces.map(countRepeats)
  const samples: number[][] = pieces.map(() => [])
  for (let sample = 0; sample < SAMPLES; sample += 1) {
    pieces.forEach((work, index) => {
      const times = repeats[index] ?? 1
      samples[index]?.push(timeOf(work, times) / times)
    })
  }
  return samples.map(median)
}

/**
 * Times a full render against what the browser itself needs for the same finished markup. Both replace a page that
 * is in use, with its listeners, and both lay the new one out, as the next frame would.
 */
export async function timeRender(name: string, root: HTMLElement, draw: () => void): Promise<ScreenTime> {
  draw()
  const finished = root.innerHTML
  const layOut = () => root.getBoundingClientRect()
  const render: number[] = []
  const floor: number[] = []
  const start = performance.now()
  for (let turn = 0; turn < WARM_UP && performance.now() - start < WARM_UP_MILLISECONDS; turn += 1) {
    draw()
    if (turn % 10 === 0) await clearUp()
  }
  const warm = performance.now()
  for (let turn = 0; turn < TURNS && performance.now() - warm < TURNS_MILLISECONDS; turn += 1) {
    render.push(
      timeOf(() => {
        draw()
        layOut()
      }),
    )
    floor.push(
      timeOf(() => {
        root.innerHTML = finished
        layOut()
      }),
    )
    draw()
    layOut()
    await clearUp()
  }
  return { name, render: median(render), floor: median(floor) }
}

/** As between two renders: events of opened sections would otherwise hold every old page. */
function clearUp(): Promise<void> {
  return new Promise(resolve => setTimeout(resolve))
}

function countRepeats(work: () => void): number {
  for (let times = 1; ; times *= 2) if (timeOf(work, times) >= SAMPLE_MILLISECONDS) return times
}

export function timeOf(work: () => void, times = 1): number {
  const start = performance.now()
  for (let time = 0; time < times; time += 1) work()
  return performance.now() - start
}

export function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}
