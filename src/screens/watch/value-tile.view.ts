import { html, type Markup } from '../../lib/markup'

/**
 * Renders a tile with a label, a value and details. Values without a digit, such as "-", are less prominent.
 */
export function renderValueTile(
  label: string,
  value: string,
  detail?: string | Markup | false | null,
  className?: string | false,
): Markup {
  return html`<article class="tile ${!/\d/.test(value) && 'is-missing'} ${className}"><span>${label}</span> <strong>${renderValueWithUnit(value)}</strong> ${detail && html`<small>${detail}</small>`}</article>`
}

/** Renders the unit of a value in a smaller font, for example "ккал" (kcal) in "1 240 ккал". */
export function renderValueWithUnit(text: string): Markup {
  const [, figure, space, unit] = /^(.*\d)( ?)(\D*[а-яa-z]\D*)$/i.exec(text) ?? []
  return figure && unit ? html`${figure}${space}<span class="unit">${unit}</span>` : html`${text}`
}
