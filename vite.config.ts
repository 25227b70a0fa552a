import { defineConfig, type Plugin } from 'vite'
import { API_ORIGINS, WEATHER_ORIGINS } from './src/settings.ts'

/**
 * Doesn't contain `frame-ancestors`, which browsers ignore in a `<meta>` element. The server that hosts the
 * page has to send it as a header.
 */
const contentSecurityPolicy = {
  'default-src': ["'self'"],
  'base-uri': ["'none'"],
  'connect-src': ["'self'", ...API_ORIGINS, ...Object.values(WEATHER_ORIGINS)],
  'form-action': ["'self'"],
  'img-src': ["'self'", 'data:', 'blob:'],
  'object-src': ["'none'"],
  'script-src': ["'self'"],
  'style-src': ["'self'", "'unsafe-inline'"],
}

export default defineConfig({
  base: './',
  plugins: [contentSecurityPolicyInDocument(), simulatedPhoneInDocument()],
  build: {
    target: ['safari15.4', 'chrome100'],
    modulePreload: false,
    assetsInlineLimit: 0,
    // In kB. The app may have one large script, because the phone loads it from the installed app.
    chunkSizeWarningLimit: 2000,
  },
})

/**
 * Adds the content security policy to the built page. The development server leaves it out, because hot
 * reload needs inline scripts.
 */
function contentSecurityPolicyInDocument(): Plugin {
  const content = Object.entries(contentSecurityPolicy)
    .map(([directive, sources]) => [directive, ...sources].join(' '))
    .join('; ')
  return {
    name: 'content-security-policy',
    apply: 'build',
    transformIndexHtml: () => [
      {
        tag: 'meta',
        attrs: { 'http-equiv': 'Content-Security-Policy', content },
        injectTo: 'head-prepend',
      },
    ],
  }
}

/**
 * Loads the simulated phone before the app if the address contains `phone=`. This is for `npm run dev`:
 * otherwise the local server does the same.
 */
function simulatedPhoneInDocument(): Plugin {
  return {
    name: 'simulated-phone',
    apply: 'serve',
    transformIndexHtml: (_page, { originalUrl }) =>
      originalUrl?.includes('phone=')
        ? [{ tag: 'script', attrs: { type: 'module', src: '/phone/main.ts' }, injectTo: 'head-prepend' }]
        : [],
  }
}
