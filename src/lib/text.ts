import type { UserRole } from '../types/session'
import { isFiniteNumber } from './guards'

const ROLE_LABELS: Record<UserRole, string> = {
  coach: 'Тренер',
  admin: 'Администратор',
  canteen: 'Столовая',
  athlete: 'Спортсмен',
}

export function getRoleLabel(role: string | null | undefined): string {
  return role && Object.hasOwn(ROLE_LABELS, role) ? ROLE_LABELS[role as UserRole] : ROLE_LABELS.athlete
}

const numberFormatter = new Intl.NumberFormat('ru-RU')

/** Formats a number with spaces between groups of three digits: "11 480". */
export function formatNumber(value: number): string {
  return numberFormatter.format(value)
}

/**
 * Returns the form of a noun that Russian requires for a count: 1 день, 2 дня, 5 дней. The count itself isn't
 * included.
 */
export function formatRussianCount(count: number, one: string, few: string, many: string): string {
  const tens = Math.abs(count) % 100
  const units = tens % 10
  if (units === 1 && tens !== 11) return one
  if (units >= 2 && units <= 4 && (tens < 12 || tens > 14)) return few
  return many
}

/** Returns the count and the noun, for example "5 231 шаг". */
export function formatCount(count: number, ...words: [one: string, few: string, many: string]): string {
  return `${formatNumber(count)} ${formatRussianCount(count, ...words)}`
}

/** Shortens a text to `longest` characters, if possible at a space, and adds "…". */
export function truncateText(text: string, longest: number): string {
  if (text.length <= longest) return text
  const beginning = text.slice(0, longest)
  return `${beginning.slice(0, Math.max(beginning.lastIndexOf(' '), longest / 2))}…`
}

/** Returns the text with exactly one full stop at the end. */
export function withFullStop(text: string): string {
  return `${text.replace(/[.。]+$/, '')}.`
}

export function isPositiveNumber(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0
}

/** Returns the first letters of the first two words in upper case. Shown for an athlete without a picture. */
export function formatAthleteInitials(fullName: string | null | undefined): string {
  const words = (fullName ?? '').split(/\s+/).filter(Boolean).slice(0, 2)
  return words.map(word => [...word][0]?.toUpperCase()).join('') || 'СП'
}

/** Returns the URL of a public page on the server, which opens in the browser. */
export function buildPublicWebUrl(apiBaseUrl: string, path: string): string {
  const root = apiBaseUrl
    .trim()
    .replace(/\/api\/v1\/?$/, '')
    .replace(/\/+$/, '')
  return `${root}${path.startsWith('/') ? '' : '/'}${path}`
}
