import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

/** Browsers ignore a whole rule, without an error, if they don't know its selector. */
const UNSUPPORTED_FEATURES = /:has\(|:dir\(|@container|@scope|color-mix\(|^\s*&/gm

it('the styles use no features that Safari 15.4 and Android WebView 100 don’t support', () => {
  const found = readdirSync(import.meta.dirname)
    .filter(name => name.endsWith('.css'))
    .flatMap(name => {
      const styles = readFileSync(`${import.meta.dirname}/${name}`, 'utf8')
      return (styles.match(UNSUPPORTED_FEATURES) ?? []).map(feature => `${name}: ${feature}`)
    })
  expect(found).toEqual([])
})
