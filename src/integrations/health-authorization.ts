/** What the phone's own question about health data has ended with. */
export interface HealthAuthorization {
  granted: boolean
  reason: string | null
}
