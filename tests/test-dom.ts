/** Applies the fixes for happy-dom, in tests that use it. */
if ('document' in globalThis) await import('./preselected-option')
