import { onTestFinished, vi } from 'vitest'

/** The JSON body of a response, a status code without a body, or a function that responds to the request. */
type Answer = object | number | ((request: Request) => Response | Promise<Response>)

/**
 * Replaces `fetch` until the test ends. `answers` has a response for each "METHOD /path?query", all other
 * requests get status 500. Returns the list of requests, which grows during the test.
 */
export function answerRequests(answers: Record<string, Answer>): Request[] {
  const requests: Request[] = []
  vi.stubGlobal('fetch', (url: string, init: RequestInit) => {
    const request = new Request(url, init)
    if (request.signal.aborted) return Promise.reject(request.signal.reason)
    requests.push(request)
    return respond(request, answers[nameRequest(request)] ?? 500)
  })
  onTestFinished(() => {
    vi.unstubAllGlobals()
  })
  return requests
}

/** Returns the method and the path below `/api/v1`, for example "GET /execution?scope=all". */
export function nameRequest({ method, url }: Request): string {
  return `${method} ${url.replace(/^.*\/api\/v1/, '')}`
}

function respond(request: Request, answer: Answer): Response | Promise<Response> {
  if (typeof answer === 'function') return answer(request)
  return typeof answer === 'number' ? new Response(null, { status: answer }) : Response.json(answer)
}
