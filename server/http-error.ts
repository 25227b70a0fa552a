import type { ContentfulStatusCode } from 'hono/utils/http-status'

/**
 * An error that is sent to the client as `{"message": …}` with this HTTP status. The app translates English
 * messages and shows Russian ones unchanged. Most conflicts (409) are in Russian, because only the server
 * knows what has changed and what the user can do.
 */
export class Refusal extends Error {
  override readonly name = 'Refusal'

  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
  ) {
    super(message)
  }
}
