import type { ContentfulStatusCode } from 'hono/utils/http-status'

/**
 * A request that cannot be served; the message goes to the caller as `{"message": …}`. The application words the
 * English ones itself. A conflict speaks to the user in Russian: only the server knows what has changed, and what
 * to do about it.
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
