import { HTMLOptionElement, HTMLSelectElement, PropertySymbol } from 'happy-dom'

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

/** The test DOM does not know it: every list that begins with another option than its first would pass for changed. */
Object.defineProperty(HTMLOptionElement.prototype, 'defaultSelected', {
  get(this: HTMLOptionElement) {
    return this.hasAttribute('selected')
  },
  configurable: true,
})
