import { page, userEvent } from 'vitest/browser'
import { ThemeProvider } from '@mui/material/styles'
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { editorTheme } from '../../src/ui/theme/themes.ts'
import { ConflictedCopyBadge } from '../../src/services/projectFolder/library/ConflictedCopyBadge.tsx'
import { OriginChip } from '../../src/services/projectFolder/library/OriginChip.tsx'

const copies = ["Notes (Office iMac's conflicted copy 2024-03-05).hesk", 'Notes (conflicted copy).hesk']
let unmount = () => {}
afterEach(() => {
  unmount()
  vi.unstubAllGlobals()
})

test('a conflicted copy is read beside the original and dismissed, without opening the entry around it', async () => {
  const file = { name: 'Notes', slides: [1, 2], updatedAt: '2024-03-05T10:00:00Z' }
  const readFile = vi.fn(async (_path: string): Promise<Uint8Array | null> => null)
  vi.stubGlobal('desktopAPI', { fs: { readFile } })
  const opened = vi.fn()
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  unmount = () => root.unmount()
  const marks = [
    createElement(OriginChip, { key: 1, origin: 'shared', sharedLabel: 'Team', readOnly: true }),
    createElement(OriginChip, { key: 2, origin: 'shared', sharedLabel: 'Band', available: false, readOnly: true }),
    createElement(OriginChip, { key: 3, origin: 'workspace', sharedLabel: 'Own' }),
    createElement(ConflictedCopyBadge, { key: 4, conflicts: copies.map((name) => `/cloud/files/${name}`) }),
  ]
  const entry = createElement('div', { onClick: opened, onKeyDown: opened, style: { padding: 20 } }, marks)
  root.render(createElement(ThemeProvider, { theme: editorTheme }, entry))

  await expect.element(page.getByText('Shared · read-only')).toBeVisible()
  await expect.element(page.getByText('Shared · Band · Unavailable')).toBeVisible()
  expect(page.getByText('Own').query()).toBeNull()
  const badge = page.getByRole('button', { name: 'Conflicted copy' })
  await badge.click()
  await expect
    .element(page.getByText('Dropbox saved a second copy of this file from Office iMac on Mar 5.'))
    .toBeVisible()
  await page.getByRole('button', { name: 'Open it' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('it may still be syncing')
  readFile.mockResolvedValue(new TextEncoder().encode(JSON.stringify(file)))
  await page.getByRole('button', { name: 'Open it' }).click()
  await expect.element(page.getByText(/^2 slides · saved /)).toBeVisible()

  await page.getByRole('button', { name: 'Keep mine' }).click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Dropbox saved a second copy of this file.')).toBeVisible()
  await page.getByRole('button', { name: 'Keep mine' }).click()
  await expect.element(badge).not.toBeInTheDocument()
  expect(opened).not.toHaveBeenCalled()
})
