/*
 * Pins down how happy-dom treats a preselected option: the third of four must give both its text
 * as the value and the index 2.
 */
import { expect, it } from 'vitest'
import { Page } from './page'

it('happy-dom selects the option with the attribute "selected" if it is the third of four', async () => {
  const page = new Page('http://127.0.0.1/', {})
  document.body.innerHTML = `<select>
    <option>суп</option><option>борщ</option><option selected>каша</option><option>рыба</option></select>`
  const list = document.querySelector('select')
  expect([list?.value, list?.selectedIndex]).toEqual(['каша', 2])
  await page.close()
})
