import { describe, expect, it } from 'vitest'
import { createServerApp } from './app'

const server = createServerApp()

describe('signing in', () => {
  it.each(server.signIns.slice(0, 6))('$email is known as $role', async ({ role, email, password }) => {
    const { status, body } = await ask('POST /auth/login', { email, password })
    expect([status, body.user.role]).toEqual([200, role])
    const me = await ask('GET /auth/me', undefined, { Authorization: `Bearer ${body.sessionToken}` })
    expect(me.body.user).toEqual(body.user)
  })
})

async function ask(name: string, body?: unknown, headers: Record<string, string> = {}) {
  const [method = '', path] = name.split(' ')
  const response = await server.fetch(
    new Request(`http://localhost:8787/api/v1${path}`, {
      method,
      headers: { 'X-Kaldrin-Mobile': '1', ...headers },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    }),
  )
  const text = await response.text()
  return { status: response.status, headers: response.headers, body: text ? JSON.parse(text) : null }
}
