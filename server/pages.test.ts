/*
 * Builds a small page folder in a temporary directory, requests five paths from its routes and
 * compares their Cache-Control headers.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { pageRoutes } from './pages'

it('lets browsers cache only the built files, whose names change with their content', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'page-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, 'assets'))
  writeFileSync(join(folder, 'index.html'), '<script src="/assets/index-B5Ar0nWT.js"></script>')
  for (const name of ['index-B5Ar0nWT.js', 'logo.png']) writeFileSync(join(folder, 'assets', name), '')
  const routes = pageRoutes(folder)

  // The logo exists, but its extension is neither css nor js. The last path looks like a hashed
  // file but was never written to the folder, so its failed response must not stay in a browser
  // for a year.
  const paths = [
    '/assets/index-B5Ar0nWT.js',
    '/',
    '/mobile-config.js',
    '/assets/logo.png',
    '/assets/index-OfOldBuild.js',
  ]
  const responses = await Promise.all(paths.map(path => routes.request(path)))
  expect(responses.map(({ headers }) => headers.get('Cache-Control'))).toEqual([
    'max-age=31536000, immutable',
    'no-cache',
    'no-cache',
    'no-cache',
    'no-cache',
  ])
})
