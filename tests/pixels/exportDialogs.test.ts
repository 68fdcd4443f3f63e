import { page, userEvent } from 'vitest/browser'
import { ThemeProvider } from '@mui/material/styles'
import { createElement, useState, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { editorTheme } from '../../src/ui/theme/themes.ts'
import { ExportOptionsPanel, type PdfPanel } from '../../src/exports/dialogs/ExportOptionsPanel.tsx'
import { FormatRows } from '../../src/exports/dialogs/FormatRows.tsx'
import { useFormatChoices } from '../../src/exports/dialogs/useFormatChoices.ts'
import { chordChartOptionsFor, defaultDocumentOptions } from '../../src/exports/pdf/pdfOptions.ts'

let unmount = () => {}
function show(children: ReactNode): void {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(ThemeProvider, { theme: editorTheme }, children))
  unmount = () => root.unmount()
}
afterEach(() => unmount())

const main = { id: 'main', name: 'Main' }
const formats = [
  { id: 'hd', label: 'Presentation', width: 1920, height: 1080, variants: [main, { id: 'b', name: 'Advent' }] },
  { id: 'square', label: 'Square', width: 1080, height: 1080, variants: [main] },
]

test('a format is chosen with its variants, and one that is not chosen takes no choices', async () => {
  const Rows = () =>
    createElement(FormatRows, { formats, choices: useFormatChoices(formats, 'widescreen'), hasResolution: true })
  show(createElement(Rows))
  const [wide, square] = [/^Presentation/, /^Square/].map((name) => page.getByRole('checkbox', { name }))
  await expect.element(wide!).toBePartiallyChecked()
  await expect.element(page.getByText('1/2')).toBeVisible()
  await expect.element(square!).not.toBeChecked()
  await expect.element(page.getByRole('combobox', { name: 'Resolution of Square' })).toHaveAttribute('aria-disabled')
  await page.getByRole('button', { name: 'Variants of Presentation' }).click()
  await page.getByRole('checkbox', { name: 'Advent' }).click()
  await expect.element(wide!).toBeChecked()
  await expect.element(page.getByText('2/2')).toBeVisible()
  await wide!.click()
  await expect.element(page.getByRole('checkbox', { name: 'Advent' })).toBeDisabled()
})

test('the words of a PDF: its footer counts once it is entered, its versions in their order', async () => {
  const onDocument = vi.fn()
  const onChart = vi.fn()
  const Panel = ({ variant }: { variant: PdfPanel }) => {
    const [document, setDocument] = useState(defaultDocumentOptions)
    const [chart, setChart] = useState(() => chordChartOptionsFor('Bb'))
    onDocument(document)
    onChart(chart)
    const choices = {
      variant,
      document: { options: document, onChange: setDocument, hasSlideLinks: false },
      chordChart: { options: chart, onChange: setChart },
    }
    return createElement(ExportOptionsPanel, choices, null)
  }
  show(createElement(Panel, { variant: 'document' }))
  const footer = page.getByRole('textbox', { name: 'Footer text' })
  await footer.fill('Grace Church')
  await userEvent.keyboard('{Escape}')
  await expect.element(footer).toHaveValue('')
  expect(onDocument).toHaveBeenLastCalledWith(defaultDocumentOptions)
  await footer.fill('Grace Church')
  await userEvent.keyboard('{Enter}')
  expect(onDocument).toHaveBeenLastCalledWith({ ...defaultDocumentOptions, footerText: 'Grace Church' })
  await expect.element(page.getByText('Slide markers')).not.toBeInTheDocument()
  unmount()

  show(createElement(Panel, { variant: 'chordChart' }))
  for (const name of ['Play in G — capo 3', 'Play in A — capo 1', 'Play in A — capo 1'])
    await page.getByRole('checkbox', { name }).click()
  const selectedVersions = [
    { playKey: 'Bb', capoFret: 0 },
    { playKey: 'G', capoFret: 3 },
  ]
  expect(onChart).toHaveBeenLastCalledWith({ ...chordChartOptionsFor('Bb'), selectedVersions })
})
