import type { UserRole } from '../types/session'

type PathValue = string | number | boolean | null | undefined

/** A path whose inserted ids each stay one segment, whatever they hold. */
export function path(segments: TemplateStringsArray, ...ids: string[]): string {
  return String.raw({ raw: segments }, ...ids.map(encodeURIComponent))
}

/** The query in the order of its keys; an empty value leaves its key out. */
export function withQuery(path: string, query: Record<string, PathValue>): string {
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== '' && value !== null && value !== undefined)
    .map(([key, value]) => `${key}=${encodeURIComponent(String(value))}`)
  return pairs.length > 0 ? `${path}?${pairs.join('&')}` : path
}

/** A coach asks for one of the athletes, an athlete for nobody else. */
export function adaptedPlanPath(role: UserRole, athleteId: string | null): string {
  return role === 'athlete' ? '/adapted-plan' : path`/coach/athletes/${athleteId ?? ''}/adapted-plan`
}
