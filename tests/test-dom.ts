/** Only a test that draws a page has a DOM, and only then is there something to put right. */
if ('document' in globalThis) await import('./preselected-option')
