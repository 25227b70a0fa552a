import { SimulatedPhone } from './phone'

/** The local server puts this script before the application's when the address says `?phone=android` or `ios`. */
const platform = new URLSearchParams(location.search).get('phone')

if (platform === 'android' || platform === 'ios') {
  const phone = new SimulatedPhone(platform, localStorage)
  phone.connect(window)
  // For the console: `phone.push.choice = 'denied'`, `phone.push.tap({ notificationId: '…' })`,
  // `phone.appleHealth.delayMs = Infinity`, or `phone.directWatch.watch.reach = 'away'`
  Object.assign(window, { phone })
}
