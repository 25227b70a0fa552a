/*
 * Checks the text of `html` templates for escaping, line breaks in long words and joined values,
 * all settled while the `Markup` object is built.
 */
import { describe, expect, it } from 'vitest'
import { html } from './markup'

describe('html', () => {
  it('escapes every value except markup from `html`', () => {
    const name = `<b onclick="x('&amp;')">`
    // The cast only satisfies TypeScript: this object isn't `Markup`, so its `toString` result is
    // escaped.
    const forged = { toString: () => '<script>' } as unknown as string
    expect(String(html`<p title="${name}">${html`<i>${name}</i>`}${forged}</p>`)).toBe(
      '<p title="&lt;b onclick=&quot;x(&#039;&amp;amp;&#039;)&quot;&gt;">' +
        '<i>&lt;b onclick=&quot;x(&#039;&amp;amp;&#039;)&quot;&gt;</i>&lt;script&gt;</p>',
    )
  })

  it('allows line breaks in long words of a text, but not in attributes and text areas', () => {
    const link = `${'a'.repeat(24)}&b`
    // The 26 characters split into 12, 12 and 2. Escaping comes after splitting, so `&amp;` stays
    // whole.
    const text = `см. ${'a'.repeat(12)}<wbr>${'a'.repeat(12)}<wbr>&amp;b`
    expect(
      String(html`<p title="см. ${link}">${`см. ${link}`}</p><textarea rows="2">${link}</textarea>`),
    ).toBe(
      `<p title="см. ${'a'.repeat(24)}&amp;b">${text}</p><textarea rows="2">${'a'.repeat(24)}&amp;b</textarea>`,
    )
    // The hyphen leaves runs of 20 and 13 characters, below the 25 that count as long.
    expect(String(html`${'Предсоревновательный-тренировочный'}`)).not.toContain('wbr')
  })

  it.each(['и\u0306', '👍🏽', '👨‍👩‍👧', '🇷🇺'])('breaks a long word without splitting %s', sign => {
    const pieces = String(html`${`а${sign.repeat(25)}`}`).split('<wbr>')
    // The leading letter takes one of the first 12 places, which leaves 11 + 12 + 2 = 25 signs.
    expect(pieces).toEqual([`а${sign.repeat(11)}`, sign.repeat(12), sign.repeat(2)])
  })

  it('joins lists, keeps 0 and leaves out false, null and undefined', () => {
    const rows = [1, 2].map(count => html`<li>${count}</li>`)
    expect(String(html`<ul>${rows}${false}${null}${undefined}${0}${''}</ul>`)).toBe(
      '<ul><li>1</li><li>2</li>0</ul>',
    )
  })
})
