import { SimulatedPhone } from './phone'

/**
 * Adds the simulated phone to the app. The local server loads this script first if the URL contains
 * `?phone=android` or `?phone=ios`.
 */
const platform = new URLSearchParams(location.search).get('phone')

if (platform === 'android' || platform === 'ios') {
  const phone = new SimulatedPhone(platform, localStorage)
  phone.connect(window)
  // Examples for the browser console:
  // phone.push.choice = 'denied'
  // phone.push.tap({ notificationId: '…' })
  // phone.appleHealth.delayMs = Infinity
  // phone.directWatch.watch.reach = 'away'
  Object.assign(window, { phone })
}
