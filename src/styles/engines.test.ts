import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

/** An engine that does not know a selector drops the whole rule, without a word. */
const UNKNOWN_TO_OLD_ENGINES = /:has\(|:dir\(|@container|@scope|color-mix\(|^\s*&/gm

it('asks for nothing that Safari 15.4 and Android WebView 100 do not know', () => {
  const found = readdirSync(import.meta.dirname)
    .filter(name => name.endsWith('.css'))
    .flatMap(name => {
      const styles = readFileSync(`${import.meta.dirname}/${name}`, 'utf8')
      return (styles.match(UNKNOWN_TO_OLD_ENGINES) ?? []).map(feature => `${name}: ${feature}`)
    })
  expect(found).toEqual([])
})
