import { onTestFinished, vi } from 'vitest'

/** A JSON answer, a status alone, or whatever else a server may do. */
type Answer = object | number | ((request: Request) => Response | Promise<Response>)

/**
 * Answers the requests of one test by method and path, query included, and keeps them. What is not listed
 * gets 500.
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

/** For example "GET /execution?scope=all". */
export function nameRequest({ method, url }: Request): string {
  return `${method} ${url.replace(/^.*\/api\/v1/, '')}`
}

function respond(request: Request, answer: Answer): Response | Promise<Response> {
  if (typeof answer === 'function') return answer(request)
  return typeof answer === 'number' ? new Response(null, { status: answer }) : Response.json(answer)
}
