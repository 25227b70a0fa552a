import type { UserRole } from '../types/session'

type PathValue = string | number | boolean | null | undefined

/** A template tag that encodes the inserted ids, so that an id can't change the path. */
export function path(segments: TemplateStringsArray, ...ids: string[]): string {
  return String.raw({ raw: segments }, ...ids.map(encodeURIComponent))
}

/** Adds a query string. Leaves out keys with an empty value. */
export function withQuery(path: string, query: Record<string, PathValue>): string {
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== '' && value !== null && value !== undefined)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
  return pairs.length > 0 ? `${path}?${pairs.join('&')}` : path
}

/** Returns the path of the adapted plan. Only a coach has to name the athlete. */
export function adaptedPlanPath(role: UserRole, athleteId: string | null): string {
  return role === 'athlete' ? '/adapted-plan' : path`/coach/athletes/${athleteId ?? ''}/adapted-plan`
}
