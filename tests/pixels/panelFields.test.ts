import { page, userEvent } from 'vitest/browser'
import { createElement, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { CaptureChoice } from '../../src/editor/inputs/sourceChoices.tsx'
import { ColorSwatch } from '../../src/ui/colors/ColorSwatch.tsx'
import { NumberField } from '../../src/ui/fields/NumberField.tsx'

const log: unknown[] = []
const take = () => log.splice(0)
/** What was told up to now may be only the first part of it. */
async function hears(...wanted: unknown[]): Promise<void> {
  await expect.poll(() => log).toEqual(wanted)
  take()
}
function Fields() {
  const [width, setWidth] = useState(100)
  const [color, setColor] = useState('#ff0000')
  const write =
    <Value>(set: (value: Value) => void) =>
    (value: Value) => {
      log.push(value)
      set(value)
    }
  const end = () => log.push('end')
  return createElement('div', { style: { width: 200 } }, [
    createElement(NumberField, {
      key: 1,
      label: 'Width',
      value: width,
      min: 1,
      max: 110,
      onChange: write(setWidth),
      onCommit: end,
    }),
    createElement(ColorSwatch, { key: 2, label: 'Paint', color, onChange: write(setColor), onChangeComplete: end }),
  ])
}

test('a number takes typing, keys and drags, and ends each edit once', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(Fields))
  const field = page.getByRole('spinbutton', { name: 'Width' })
  await field.click()
  await userEvent.keyboard('{ArrowUp>3/}')
  await hears(101, 102, 103, 'end')
  await userEvent.keyboard('{Enter}')
  expect(take()).toEqual([])

  await field.fill('50')
  await userEvent.keyboard('{Escape}')
  await expect.element(field).toHaveValue('103')
  expect(take()).toEqual([50, 103])

  await field.fill('0')
  await userEvent.keyboard('{Enter}')
  await expect.element(field).toHaveValue('103')
  expect(take()).toEqual([])

  const label = page.getByText('Width').element()
  const send = (type: string, clientX: number) =>
    label.dispatchEvent(new PointerEvent(type, { clientX, pointerId: 1, bubbles: true, cancelable: true }))
  label.setPointerCapture = () => {}
  send('pointerdown', 0)
  send('pointermove', 400)
  send('pointermove', 396)
  send('pointerup', 396)
  expect(take()).toEqual([104, 105, 106, 107, 108, 109, 110, 109, 'end'])

  await page.getByRole('button', { name: 'Paint: #ff0000' }).click()
  await page.getByRole('textbox', { name: 'Hex color' }).fill('0A0')
  await hears('#00aa00')
  await userEvent.keyboard('{Enter}{Escape}')
  await expect.element(page.getByRole('button', { name: 'Paint: #00aa00' })).toBeVisible()
  await hears('end')
  root.unmount()
})

test.each([
  ['ffmpeg is not installed: capturing a screen needs it.', /ffmpeg is not installed/, null],
  ['SCREEN_RECORDING_PERMISSION_STALE: macOS reports', /takes effect when/, 'Restart Hesk Editor'],
  ['SCREEN_RECORDING_PERMISSION_DENIED: macOS has not', /Allow it for Hesk Editor/, 'Open System Settings'],
])('says why no screen can be captured: %s', async (message, told, help) => {
  const liveInputs = { listSources: () => Promise.reject(new Error(message)) }
  vi.stubGlobal('desktopAPI', { liveInputs, permissions: { platform: 'darwin' } })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(CaptureChoice, { value: undefined, onChange: () => {} }))
  await expect.element(page.getByText(told)).toBeVisible()
  expect(
    page
      .getByRole('button')
      .elements()
      .map((button) => button.textContent),
  ).toEqual(help ? [help] : [])
  root.unmount()
  vi.unstubAllGlobals()
})
