import { translateApiErrorMessage } from './server-messages'

const TIME_OUT = 'Сервер не ответил вовремя.'
const NO_CONNECTION = 'Нет соединения с сервером. Можно работать с сохранёнными данными.'
const UNKNOWN = 'Неизвестная ошибка'
const PHONE_FULL = 'На телефоне закончилось место. Освободите его и повторите.'

/** The text that the user reads after any failure. */
export function toFriendlyError(error: unknown): string {
  if (!(error instanceof Error)) return UNKNOWN
  if (hasNoReply(error)) {
    return error.message.startsWith(TIME_OUT) ? error.message : NO_CONNECTION
  }
  if (error.name === 'QuotaExceededError') return PHONE_FULL
  return translateApiErrorMessage(readErrorText(error, UNKNOWN))
}

/** Whether a text of `toFriendlyError` says no more than that no answer came. */
export function tellsOfNoReply(text: string): boolean {
  return text === NO_CONNECTION || text.startsWith(TIME_OUT)
}

/** Only the server client's errors carry a status; null means that no reply came. */
function hasNoReply(error: Error): boolean {
  return 'statusCode' in error && error.statusCode === null
}

/** The own words of a failure; a plugin may fail without any. */
export function readErrorText(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message.trim()) || fallback
}
