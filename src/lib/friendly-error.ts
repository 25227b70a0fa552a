import { translateApiErrorMessage } from './server-messages'

const TIMEOUT = 'Сервер не ответил вовремя.'
const NO_CONNECTION = 'Нет соединения с сервером. Можно работать с сохранёнными данными.'
const UNKNOWN = 'Неизвестная ошибка'
const STORAGE_FULL = 'На телефоне закончилось место. Освободите его и повторите.'

/** Returns the text that users see after an error. */
export function toFriendlyError(error: unknown): string {
  if (!(error instanceof Error)) return UNKNOWN
  if (hasNoReply(error)) {
    return error.message.startsWith(TIMEOUT) ? error.message : NO_CONNECTION
  }
  if (error.name === 'QuotaExceededError') return STORAGE_FULL
  return translateApiErrorMessage(getErrorMessage(error, UNKNOWN))
}

/** True if a text from `toFriendlyError` only says that the server hasn't responded. */
export function isNoResponseMessage(text: string): boolean {
  return text === NO_CONNECTION || text.startsWith(TIMEOUT)
}

/** True if the server hasn't responded. Only errors of the server client have a `statusCode`. */
function hasNoReply(error: Error): boolean {
  return 'statusCode' in error && error.statusCode === null
}

/** Returns the message of an error, or `fallback` if it has none. Plugins can fail without a message. */
export function getErrorMessage(error: unknown, fallback: string): string {
  return (error instanceof Error && error.message.trim()) || fallback
}
