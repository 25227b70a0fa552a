// The address of the API server. It can be changed after the build, but its origin must be listed in
// `src/settings.ts`. The local server replaces this file with one that contains its own address.
globalThis.__KALDRIN_MOBILE_CONFIG__ = { apiBaseUrl: 'https://api.kaldrin.example/api/v1' }
