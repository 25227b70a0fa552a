/**
 * An error that no handler caught, as it is reported to the server. Contains no secrets and no email
 * addresses.
 */
export interface ClientErrorReport {
  /** The screen that was open. */
  context: string
  message: string
  platform: string
  source: 'window-error' | 'unhandled-rejection'
  stack: string
}
