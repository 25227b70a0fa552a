import { SimulatedPhone } from './phone'

/** The local server puts this script before the application's when the address says `?phone=android` or `ios`. */
const search = new URLSearchParams(location.search)
const platform = search.get('phone')

if (platform === 'android' || platform === 'ios') {
  const phone = new SimulatedPhone(platform, localStorage, search.get('watch') === 'direct')
  phone.connect(window)
  // For the console: `phone.push.choice = 'denied'`, `phone.push.tap({ notificationId: '…' })`,
  // or `phone.appleHealth.delayMs = Infinity`
  Object.assign(window, { phone })
}
