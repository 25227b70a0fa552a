import type { ContentfulStatusCode } from 'hono/utils/http-status'

/** A request that cannot be served; the message goes to the caller as `{"message": …}`. */
export class Refusal extends Error {
  override readonly name = 'Refusal'

  constructor(
    readonly status: ContentfulStatusCode,
    message: string,
  ) {
    super(message)
  }
}
