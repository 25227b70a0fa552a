import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'

/** Serves the built page, the simulated phone and the public information pages. */
export function pageRoutes(
  pageFolder = getBuildFolder('dist'),
  phoneFolder = getBuildFolder('dist-phone'),
): Hono {
  const pages = new Hono()

  pages.use(async (c, next) => {
    await next()
    c.header('Content-Security-Policy', "frame-ancestors 'none'")
    c.header('X-Content-Type-Options', 'nosniff')
    // Lets browsers cache the built scripts and styles for a year, because their names contain a hash of the
    // content. Other files keep their names when they change, so browsers must check them for a new version.
    const isHashedFile = c.res.ok && /^\/assets\/.+\.(css|js)$/.test(c.req.path)
    c.header('Cache-Control', isHashedFile ? 'max-age=31536000, immutable' : 'no-cache')
  })

  // Tells the page to send its API requests to the server that has delivered it.
  pages.get('/mobile-config.js', c =>
    c.body('globalThis.__KALDRIN_MOBILE_CONFIG__ = { apiBaseUrl: location.origin }\n', 200, {
      'Content-Type': 'text/javascript; charset=utf-8',
    }),
  )

  pages.get('/phone.js', serveStatic({ root: phoneFolder }))

  // Loads the simulated phone before the app if the URL contains `?phone=android` or `?phone=ios`.
  pages.get('/', c => {
    const page = readFileSync(`${pageFolder}/index.html`, 'utf8')
    return c.html(
      c.req.query('phone') ? page.replace('<script', '<script src="/phone.js"></script><script') : page,
    )
  })

  pages.get('/privacy', c => c.html(renderPublicPage('Политика конфиденциальности', PRIVACY_PARAGRAPHS)))
  pages.get('/account-deletion', c =>
    c.html(renderPublicPage('Удаление аккаунта', ACCOUNT_DELETION_PARAGRAPHS)),
  )

  pages.get('*', serveStatic({ root: pageFolder }))
  return pages
}

const PRIVACY_PARAGRAPHS = [
  'KALDRIN QEV хранит планы, отчёты о тренировках, ответы о готовности и данные часов спортсменов команды.',
  'Их видят сам спортсмен и его тренеры. Столовая видит только код выдачи, меню и ограничения для кухни.',
  'Это локальный сервер для разработки: все данные вымышлены и лежат в одном файле на этом компьютере.',
]

const ACCOUNT_DELETION_PARAGRAPHS = [
  'Удалить аккаунт можно в приложении: «Конфиденциальность», затем «Удаление аккаунта».',
  'Если доступа к приложению нет, напишите нам с адреса, на который заведён аккаунт.',
]

function renderPublicPage(title: string, paragraphs: string[]): string {
  const body = paragraphs.map(paragraph => `<p>${paragraph}</p>`).join('')
  return `<!doctype html><html lang="ru"><meta charset="utf-8">
<meta name="viewport" content="width=device-width"><title>${title}</title><h1>${title}</h1>${body}</html>`
}

function getBuildFolder(name: string): string {
  return join(import.meta.dirname, '..', name)
}
