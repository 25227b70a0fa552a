// @vitest-environment happy-dom
import { expect, it } from 'vitest'
import type { DirectWatchDevice } from '../../../lib/direct-watch/device-records'
import { html, setMarkup } from '../../../lib/markup'
import type { AppState } from '../../common/state'
import { renderDirectWatchDiagnostics } from './panel.view'
import { formatDirectWatchDecryptedPacketSummary, formatDirectWatchReadingValue } from './texts'

it('enables for each device only the actions that are possible with the current connection', () => {
  // Twelve devices are more than the panel lists, and the falling rssi keeps w0 first. Only w0 is
  // bonded, so the first two rows cover both pairing states.
  const devices = Array.from(
    { length: 12 },
    (_, index): DirectWatchDevice => ({
      id: `w${index}`,
      rssi: -index,
      bondState: index === 0 ? 'bonded' : null,
    }),
  )
  // The session belongs to w0, so the connection state is expected in the first row.
  const session = { connected: true, deviceId: 'w0', packets: [], subscribed: [] }
  const page = document.createElement('div')
  const open = (connected: boolean) => {
    const directWatchDiagnostic = { devices, packets: [], session: { ...session, connected } }
    const state = { directWatchDiagnostic, isBusy: false } as unknown as AppState
    setMarkup(page, html`${renderDirectWatchDiagnostics(state, '2026-03-11')}`)
    // Collects the labels of the enabled buttons for each row, so a disabled button counts as
    // absent.
    return [...page.querySelectorAll('li')].map(device =>
      [...device.querySelectorAll('button:not(:disabled)')].map(({ textContent }) => textContent),
    )
  }
  const connected = open(true)
  expect(connected).toHaveLength(8)
  // During the connection, bonded w0 can neither be connected again, unpaired nor probed. Unbonded
  // w1 can still be paired.
  expect(connected.slice(0, 2)).toEqual([
    ['Выбрать', 'Проверить'],
    ['Выбрать', 'Сопрячь', 'Проверить'],
  ])
  expect(page.querySelector('li')?.textContent).toContain('Подключение активно')
  // Without the connection, w0 gets back the actions that need a bonded and idle watch.
  expect(open(false)[0]).toEqual([
    'Подключить Sync',
    'Выбрать',
    'Сбросить привязку',
    'Проверить SPP',
    'Проверить Auth',
    'Проверить',
  ])
})

it('describes a packet by its known fields, or by its size if it has none, and shows a failed measurement', () => {
  // A false isWorn must still be printed, the file kind appears without the chunk number, and the
  // missing command subtype becomes a dash.
  const known = { isWorn: false, activityChunkNumber: 1, activityFile: { kind: 'sleep' }, commandType: 8 }
  expect(formatDirectWatchDecryptedPacketSummary(known)).toBe('на руке: нет · sleep · command 8:-')
  expect(formatDirectWatchDecryptedPacketSummary({ byteLength: 20 })).toBe('20 байт · command -:-')
  // The value is rounded to a whole percentage: 86.6 gives 87.
  expect(formatDirectWatchReadingValue({ uuid: '', kind: 'battery', numericValue: 86.6 })).toBe('87%')
  expect(formatDirectWatchReadingValue({ uuid: '', status: 'error' })).toBe('ошибка чтения')
})
