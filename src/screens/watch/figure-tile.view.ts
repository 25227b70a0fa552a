import { html, type Markup } from '../../lib/markup'

/** Label, figure, detail. A sentence in place of the figure takes less room than one. */
export function renderFigureTile(label: string, value: string, detail?: string | null): Markup {
  const isSentence = value.length > 1 && !/\d/.test(value)
  return html`<article class="tile ${isSentence && 'is-text'}"><span>${label}</span> <strong>${renderFigure(value)}</strong> ${detail && html`<small>${detail}</small>`}</article>`
}

/** "1 240 ккал" with a small unit, so that the figure leads. */
export function renderFigure(text: string): Markup {
  const [, figure, space, unit] = /^(.*\d)( ?)(\D*[а-яa-z]\D*)$/i.exec(text) ?? []
  return figure && unit ? html`${figure}${space}<span class="unit">${unit}</span>` : html`${text}`
}
