/** A Bluetooth device nearby, in words. */
import { normalizeNumber } from '../device-health/device-health-values'

/** In dBm; 0 is right beside the phone. */
const [STRONG, MEDIUM] = [-60, -75]

export function formatDirectWatchSignal(rssi: number | null | undefined): string {
  const signal = normalizeNumber(rssi)
  if (signal === null) return 'сигнал неизвестен'
  const word = signal >= STRONG ? 'сильный' : signal >= MEDIUM ? 'средний' : 'слабый'
  return `${word} сигнал ${signal} dBm`
}

const BOND_STATES = new Map<unknown, string>([
  ['bonded', 'сопряжено'],
  ['bonding', 'идёт сопряжение'],
  ['not-bonded', 'не сопряжено'],
])

export function formatDirectWatchBondState(state: string | null | undefined): string {
  return BOND_STATES.get(state) ?? 'сопряжение неизвестно'
}

/** "ID ...7:01:02": enough to tell two watches apart. */
export function formatDirectWatchDeviceId(id: string | null | undefined): string {
  if (!id) return 'ID неизвестен'
  return id.length > 7 ? `ID ...${id.slice(-7)}` : `ID ${id}`
}
