export interface ScreenTime {
  name: string
  render: number
  floor: number
}

const SAMPLES = 60
const SAMPLE_MILLISECONDS = 4

/**
 * The median time of each piece of work, in milliseconds. The pieces take turns, so that a busy moment of the
 * machine touches all of them, and each sample lasts longer than the clock is coarse. Between samples the
 * browser clears up, as it does between two renders: events of opened sections would hold every old page.
 */
export async function medianTimes(...pieces: (() => void)[]): Promise<number[]> {
  const repeats = pieces.map(countRepeats)
  const samples: number[][] = pieces.map(() => [])
  for (let sample = 0; sample < SAMPLES; sample += 1) {
    pieces.forEach((work, index) => {
      const times = repeats[index] ?? 1
      samples[index]?.push(timeOf(work, times) / times)
    })
    await new Promise(resolve => setTimeout(resolve))
  }
  return samples.map(median)
}

/**
 * Times a full render against what the browser itself needs to put the same finished markup into the page. Both
 * lay the page out, as the next frame would: a render that asks where the page is scrolled to does so itself.
 */
export async function timeRender(name: string, root: HTMLElement, draw: () => void): Promise<ScreenTime> {
  draw()
  const finished = root.innerHTML
  const layOut = () => root.getBoundingClientRect()
  const [render = 0, floor = 0] = await medianTimes(
    () => {
      draw()
      layOut()
    },
    () => {
      root.innerHTML = finished
      layOut()
    },
  )
  return { name, render, floor }
}

function countRepeats(work: () => void): number {
  for (let times = 1; ; times *= 2) if (timeOf(work, times) >= SAMPLE_MILLISECONDS) return times
}

function timeOf(work: () => void, times: number): number {
  const start = performance.now()
  for (let time = 0; time < times; time += 1) work()
  return performance.now() - start
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
}
