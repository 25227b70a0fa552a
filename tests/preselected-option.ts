import { HTMLOptionElement, HTMLSelectElement, PropertySymbol } from 'happy-dom'

const selectPrototype = HTMLSelectElement.prototype
const updateOriginal = selectPrototype[PropertySymbol.updateSelectedness]

/**
 * Fixes happy-dom for a `<select>` with a preselected option: without it, happy-dom selects the second
 * option, wherever the preselected one is.
 */
selectPrototype[PropertySymbol.updateSelectedness] = function (selectedOption) {
  const selected = [...this.querySelectorAll('option')].filter(option => option.selected)
  updateOriginal.call(this, selectedOption ?? (this.multiple ? undefined : selected.at(-1)))
}

/**
 * Adds `defaultSelected`, which happy-dom lacks. The application uses it to find out if the user has changed
 * a `<select>`.
 */
Object.defineProperty(HTMLOptionElement.prototype, 'defaultSelected', {
  get(this: HTMLOptionElement) {
    return this.hasAttribute('selected')
  },
  configurable: true,
})
