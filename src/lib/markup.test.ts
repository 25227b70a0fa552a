import { describe, expect, it } from 'vitest'
import { html } from './markup'

describe('html', () => {
  it('escapes every value and lets in only what it made itself', () => {
    const name = `<b onclick="x('&amp;')">`
    const forged = { toString: () => '<script>' } as unknown as string
    expect(String(html`<p title="${name}">${html`<i>${name}</i>`}${forged}</p>`)).toBe(
      '<p title="&lt;b onclick=&quot;x(&#039;&amp;amp;&#039;)&quot;&gt;">' +
        '<i>&lt;b onclick=&quot;x(&#039;&amp;amp;&#039;)&quot;&gt;</i>&lt;script&gt;</p>',
    )
  })

  it('joins lists, keeps 0 and drops what is not there', () => {
    const rows = [1, 2].map(count => html`<li>${count}</li>`)
    expect(String(html`<ul>${rows}${false}${null}${undefined}${0}${''}</ul>`)).toBe(
      '<ul><li>1</li><li>2</li>0</ul>',
    )
  })
})
