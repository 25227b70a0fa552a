/** Texts for Bluetooth devices nearby. */
import { normalizeNumber } from '../device-health/device-health-values'

/** The weakest strong and medium signals in dBm. Values closer to 0 are stronger. */
const [STRONG, MEDIUM] = [-60, -75]

export function formatDirectWatchSignal(rssi: number | null | undefined): string {
  const signal = normalizeNumber(rssi)
  if (signal === null) return 'сигнал неизвестен'
  const word = signal >= STRONG ? 'сильный' : signal >= MEDIUM ? 'средний' : 'слабый'
  return `${word} сигнал ${signal} dBm`
}

const BOND_STATE_LABELS = new Map<unknown, string>([
  ['bonded', 'сопряжено'],
  ['bonding', 'идёт сопряжение'],
  ['not-bonded', 'не сопряжено'],
])

export function formatDirectWatchBondState(state: string | null | undefined): string {
  return BOND_STATE_LABELS.get(state) ?? 'сопряжение неизвестно'
}

/** Returns a shortened id such as "ID ...7:01:02", to tell two watches apart. */
export function formatDirectWatchDeviceId(id: string | null | undefined): string {
  if (!id) return 'ID неизвестен'
  return id.length > 7 ? `ID ...${id.slice(-7)}` : `ID ${id}`
}
