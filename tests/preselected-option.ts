import { HTMLSelectElement, PropertySymbol } from 'happy-dom'

const list = HTMLSelectElement.prototype
const update = list[PropertySymbol.updateSelectedness]

/**
 * A list begins with its first option; one that the markup preselects comes later and takes its place. The test DOM
 * counts wrong there and takes the second.
 */
list[PropertySymbol.updateSelectedness] = function (chosen) {
  const selected = [...this.querySelectorAll('option')].filter(option => option.selected)
  update.call(this, chosen ?? (this.multiple ? undefined : selected.at(-1)))
}
