import { page, userEvent } from 'vitest/browser'
import { createElement, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import { FontPicker } from '../../src/services/fonts/FontPicker.tsx'
import { googleFontSettings } from '../../src/services/fonts/googleFonts.ts'

test('a font is found, tried on and chosen with the keyboard', async () => {
  googleFontSettings.isEnabled = false
  const previews: (string | null)[] = []
  const chosen: string[] = []
  const Host = () => {
    const [value, setValue] = useState('Arial')
    const onChange = (family: string) => {
      chosen.push(family)
      setValue(family)
    }
    return createElement(FontPicker, { value, onChange, onPreview: (family) => previews.push(family) })
  }
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(Host))
  await page.getByRole('button', { name: 'Font: Arial' }).click()
  await expect.element(page.getByRole('combobox')).toHaveFocus()
  await expect.element(page.getByRole('option', { name: /^Arial/ })).toHaveAttribute('aria-selected', 'true')
  await userEvent.keyboard('inte{ArrowDown}{Enter}')
  await expect.element(page.getByRole('button', { name: 'Font: Inter' })).toBeVisible()
  expect([chosen, previews]).toEqual([['Inter'], ['Inter', null]])
  expect(document.getElementById('font-picker-dropdown')).toBeNull()
  root.unmount()
})
