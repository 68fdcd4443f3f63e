import { page, userEvent } from 'vitest/browser'
import { ThemeProvider } from '@mui/material/styles'
import { createElement, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { cloudSources } from '../../src/projects/cloud/cloudSources.ts'
import { NewPresentationDialog } from '../../src/projects/newPresentation/NewPresentationDialog.tsx'
import { editorTheme } from '../../src/ui/theme/themes.ts'
import { toastService } from '../../src/services/app/toastService.ts'
import { ArrangementEditorDialog } from '../../src/songs/ArrangementEditorDialog.tsx'

let unmount = () => {}
function show(children: ReactNode): void {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(ThemeProvider, { theme: editorTheme }, children))
  unmount = () => root.unmount()
}
afterEach(() => {
  unmount()
  vi.restoreAllMocks()
})
const button = (name: string) => page.getByRole('button', { name, exact: true })

test('an arrangement is put in order by clicks, dragging and keys, under a name of its own', async () => {
  const onSave = vi.fn()
  const slides = ['Verse (1/2)', 'Verse (2/2)', 'Chorus', 'Bridge'].map((name, id) => ({
    id: `${id}`,
    name,
    groupId: 'g',
  }))
  const initial = { name: 'Sunday', slideIds: ['0', '1', 'gone', '2'] }
  const existingNames = ['Sunday', 'Short']
  show(createElement(ArrangementEditorDialog, { open: true, slides, initial, existingNames, onSave, onClose() {} }))
  await page.getByLabelText('Arrangement name').fill(' short')
  await expect.element(button('Save')).toBeDisabled()
  await button('Add Bridge').click()
  await button('Add Chorus').click()
  await userEvent.dragAndDrop(button('Move Bridge'), button('Move Verse'), { targetPosition: { x: 4, y: 2 } })
  await button('Move Verse').click()
  await userEvent.keyboard('{ArrowDown}')
  await page.getByLabelText('Arrangement name').fill('SUNDAY')
  await userEvent.keyboard('{Enter}')
  const sections = ['Bridge', 'Chorus', 'Verse', 'Chorus']
  expect(onSave).toHaveBeenCalledWith({ name: 'SUNDAY', sections, slideIds: ['3', '2', '0', '1', '2'] }, 'Sunday')
})

test('a new presentation keeps the cloud files that arrived, and names those that did not', async () => {
  const picture = new OffscreenCanvas(2, 2)
  picture.getContext('2d')
  const bytes = new Uint8Array(await (await picture.convertToBlob()).arrayBuffer())
  const drive = cloudSources['google-drive']
  const files = ['a.png', 'b.png', 'c.png', 'notes.txt'].map((name) => ({ id: name, name, type: 'file' as const }))
  vi.spyOn(drive, 'isConnected').mockReturnValue(true)
  vi.spyOn(drive, 'listFolder').mockImplementation(async (folder) =>
    folder?.id === 'root' ? [{ id: 'f', name: 'Photos', type: 'folder' }] : files,
  )
  vi.spyOn(drive, 'download').mockImplementation((id) =>
    id === 'b.png' ? Promise.reject(new Error('gone')) : Promise.resolve(bytes),
  )
  const [told, onConfirm] = [vi.spyOn(toastService, 'error'), vi.fn()]
  show(createElement(NewPresentationDialog, { defaultName: 'Easter', offersCloud: true, onConfirm, onClose() {} }))
  await button('Choose from Dropbox / Google Drive…').click()
  await page.getByRole('menuitem', { name: 'From Google Drive' }).click()
  await button('Photos').click()
  await button('a.png').click()
  await button('c.png').click({ modifiers: ['Shift'] })
  await button('Choose').click()
  await expect.element(button('2 files from the cloud')).toBeVisible()
  expect(told).toHaveBeenCalledWith('Downloaded 2 of 3 — failed: b.png')
  await button('Create').click()
  expect(onConfirm.mock.calls[0]).toMatchObject(['Easter', { kind: 'library' }, [{ kind: 'image' }, { kind: 'image' }]])
})
