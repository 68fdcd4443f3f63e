import { page, userEvent } from 'vitest/browser'
import { createElement, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { ThemeProvider } from '@mui/material/styles'
import { ErrorBoundary } from '../../src/ui/errors/ErrorBoundary.tsx'
import { BackgroundTasksButton } from '../../src/app/frame/tasks/BackgroundTasksButton.tsx'
import { GlobalConfirmDialog } from '../../src/ui/notices/GlobalConfirmDialog.tsx'
import { ToastHost } from '../../src/ui/notices/ToastHost.tsx'
import { editorTheme } from '../../src/ui/theme/themes.ts'
import { useEditorStore } from '../../src/hooks/useEditorStore.ts'
import { confirmService, confirmSuppressions } from '../../src/services/app/confirmService.ts'
import { errorLogger } from '../../src/services/app/errorLogger.ts'
import { toastService } from '../../src/services/app/toastService.ts'

let unmount = () => {}
function show(children: ReactNode): void {
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(ThemeProvider, { theme: editorTheme }, children))
  unmount = () => root.unmount()
}
afterEach(() => unmount())

test('a newer question answers the one before with no, and a tick counts only with a yes', async () => {
  show(createElement(GlobalConfirmDialog))
  const first = confirmService.confirm({ title: 'First?' })
  await expect.element(page.getByRole('dialog', { name: 'First?' })).toBeVisible()
  const question = { title: 'Second?', body: 'One\n\nTwo', dontShowAgainKey: 'second' }
  const second = confirmService.confirm(question)
  expect(await first).toBe(false)
  await page.getByRole('checkbox').click()
  await userEvent.keyboard('{Escape}')
  expect(await second).toBe(false)
  expect(confirmSuppressions.isSuppressed('second')).toBe(false)
  const third = confirmService.confirm(question)
  await page.getByRole('checkbox').click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  expect(await third).toBe(true)
  expect(await confirmService.confirm(question)).toBe(true)
})

test('the latest note replaces the one before and runs its action', async () => {
  show(createElement(ToastHost))
  const onClick = vi.fn()
  await vi.waitFor(() => {
    toastService.info('Old')
    expect(document.body.textContent).toContain('Old')
  })
  toastService.errorWithAction('New', { label: 'Again', onClick })
  await expect.element(page.getByRole('alert')).toHaveTextContent('New')
  await page.getByRole('button', { name: 'Again' }).click()
  expect(onClick).toHaveBeenCalledTimes(1)
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
})

test('a failed panel says so, and tries again when asked', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let isBroken = true
  const Panel = () => {
    if (isBroken) throw new Error('No layers')
    return 'Layers'
  }
  const before = errorLogger.getLogCount()
  show(createElement(ErrorBoundary, { componentName: 'LayersPanel' }, createElement(Panel)))
  await expect.element(page.getByRole('alert')).toHaveTextContent(/Error in LayersPanel.*No layers/)
  await page.getByRole('button', { name: 'Try Again' }).click()
  // The same words stood there before.
  await expect.poll(() => errorLogger.getLogCount()).toBe(before + 2)
  await expect.element(page.getByRole('alert')).toBeVisible()
  isBroken = false
  await page.getByRole('button', { name: 'Try Again' }).click()
  await expect.element(page.getByText('Layers')).toBeVisible()
})

test('tasks are counted, cancelled and dismissed', async () => {
  show(createElement(BackgroundTasksButton))
  const store = useEditorStore.getState()
  const cancel = vi.fn()
  store.registerTask({ id: 'a', kind: 'download', label: 'Pack', cancel })
  store.registerTask({ id: 'b', kind: 'upload', label: 'Design' })
  store.completeTask('b')
  await page.getByRole('button', { name: '1 task running' }).click()
  await page.getByRole('button', { name: 'Cancel task' }).click()
  expect(cancel).toHaveBeenCalledTimes(1)
  await page.getByRole('button', { name: 'Dismiss task' }).first().click()
  await page.getByRole('button', { name: 'Dismiss task' }).click()
  await expect.element(page.getByRole('region')).not.toBeInTheDocument()
})
