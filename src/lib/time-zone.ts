/**
 * A phone is carried to another time zone while the page stays open. The platform's formatters keep the zone in which they
 * were made, so all that depends on one is made anew after the landing.
 */
let zone = readZone()
let landings = 0

function readZone(): string {
  return new Intl.DateTimeFormat().resolvedOptions().timeZone
}

/** Looks where the phone is now; true when it has moved since the last look. */
export function followTimeZone(): boolean {
  const present = readZone()
  if (present === zone) return false
  zone = present
  landings += 1
  return true
}

/** Made when it is first asked for, and again in every other time zone. */
export function oncePerZone<Value>(make: () => Value): () => Value {
  let held: { value: Value; madeAfter: number } | null = null
  return () => {
    if (held?.madeAfter !== landings) held = { value: make(), madeAfter: landings }
    return held.value
  }
}
