/*
 * Checks what `Bridge` changes in the data between a plugin and the app, and that events wait for
 * their listener. A small plugin returns null, NaN and an error with an extra field, and the tests
 * call it through a bridge for either platform.
 */
import { expect, test, vi } from 'vitest'
import { Bridge } from './bridge'
import { PluginEvents } from './plugin-events'

class Plugin extends PluginEvents {
  /**
   * Returns `day` as null when the option didn't arrive, which makes a lost option visible in the
   * answer.
   */
  async read({ day }: { day?: string }) {
    return { day: day ?? null, pulse: { resting: null, each: [52, null] } }
  }

  readBroken() {
    return { pulse: NaN, steps: 12 }
  }

  refuse() {
    throw Object.assign(new Error(''), { reason: 'locked' })
  }

  tell(text: string) {
    this.emit('told', { text })
  }
}

/**
 * The plugin as the app calls it: even a method without `async`, such as `readBroken`, returns a
 * promise here.
 */
type Published = Record<'read' | 'readBroken' | 'refuse', (options?: object) => Promise<unknown>> & {
  addListener(name: string, listener: (event: unknown) => void): object
}
const open = (platform: 'android' | 'ios', plugin = new Plugin()) =>
  new Bridge(platform).publish(plugin) as Published

test('converts responses and errors like the bridge of each platform', async () => {
  const [android, ios] = [open('android'), open('ios')]
  // JSON drops the undefined `day`, so the plugin answers null and Android removes that field. The
  // null inside the array stays, because removing it would shift the other values.
  expect(await android.read({ day: undefined })).toEqual({ pulse: { each: [52, null] } })
  expect(await android.read()).not.toHaveProperty('day')
  expect(await ios.read()).toEqual({ day: null, pulse: { resting: null, each: [52, null] } })
  expect(await android.readBroken()).toEqual({ steps: 12 })
  // One NaN costs an iPhone the whole answer, including the valid steps.
  expect(await ios.readBroken()).toEqual({})
  const refusal = await ios.refuse().catch((error: unknown) => error)
  expect(refusal).toEqual(new Error(''))
  expect(refusal).not.toHaveProperty('reason')
})

test('delivers events to a listener that is added later, in their order', async () => {
  const plugin = new Plugin()
  for (const text of ['first', 'second']) plugin.tell(text)
  // Lets a timer run first, so that both events are sent while nobody listens.
  await new Promise(resolve => setTimeout(resolve))
  const listener = vi.fn()
  expect(open('ios', plugin).addListener('told', listener)).toEqual({ remove: expect.any(Function) })
  await vi.waitFor(() => expect(listener.mock.calls).toEqual([[{ text: 'first' }], [{ text: 'second' }]]))
})
