import { defineConfig, type Plugin } from 'vite'
import { API_ORIGINS, WEATHER_ORIGINS } from './src/settings.ts'

/** `frame-ancestors` has no effect in a document, so whoever serves the page sends it as a header. */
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
    // The phone has the script already: it is loaded whole, in kB.
    chunkSizeWarningLimit: 2000,
  },
})

/** Only the built page carries the policy: hot reload needs inline scripts. */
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

/** With hot reload Vite serves the page, so it also puts the phone around it, as the local server does. */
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
