import { onTestFinished, vi } from 'vitest'
import { type PhonePlatform, SimulatedPhone } from '../phone/phone'

/** Makes the plugins of a simulated phone available on the test's own DOM until the test ends. */
export function openPhone(platform: PhonePlatform): SimulatedPhone {
  const phone = new SimulatedPhone(platform, localStorage)
  const page: { Capacitor?: object } = {}
  phone.connect(page)
  vi.stubGlobal('Capacitor', page.Capacitor)
  onTestFinished(() => {
    vi.unstubAllGlobals()
  })
  return phone
}
