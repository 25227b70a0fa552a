import { html, type Markup } from '../../lib/markup'

/** Renders label, figure and detail. "-" and words in place of a figure are quiet. */
export function renderFigureTile(
  label: string,
  value: string,
  detail?: string | Markup | false | null,
  className?: string | false,
): Markup {
  return html`<article class="tile ${!/\d/.test(value) && 'is-missing'} ${className}"><span>${label}</span> <strong>${renderFigure(value)}</strong> ${detail && html`<small>${detail}</small>`}</article>`
}

/** "1 240 ккал" with a small unit, so that the figure leads. */
export function renderFigure(text: string): Markup {
  const [, figure, space, unit] = /^(.*\d)( ?)(\D*[а-яa-z]\D*)$/i.exec(text) ?? []
  return figure && unit ? html`${figure}${space}<span class="unit">${unit}</span>` : html`${text}`
}
