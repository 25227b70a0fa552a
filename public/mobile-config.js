// The server that this copy of the application speaks to. It can be changed after the build, as long as
// its origin is one of those in src/settings.ts. The local server answers with its own address instead.
globalThis.__KALDRIN_MOBILE_CONFIG__ = { apiBaseUrl: 'https://api.kaldrin.example/api/v1' }
