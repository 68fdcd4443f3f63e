import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'

const key = 'hesk-editor-report-after-reload'

/** The crashed page can't show the report dialog: the next one does. */
export const requestReportAfterReload = (): void => void writeLocal(key, true)
export function takeReportRequest(): boolean {
  const isRequested = readLocal<boolean>(key) === true
  removeLocal(key)
  return isRequested
}
export const openBugReport = (detail?: object): boolean =>
  window.dispatchEvent(new CustomEvent('hesk:open-bug-report', { detail }))
