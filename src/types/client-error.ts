/** What the server learns of an error that no handler caught; free of secrets and addresses. */
export interface ClientErrorReport {
  /** The screen that was open. */
  context: string
  message: string
  platform: string
  source: 'window-error' | 'unhandled-rejection'
  stack: string
}
