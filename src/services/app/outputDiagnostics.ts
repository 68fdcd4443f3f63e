import { readLocal } from './localValues.ts'

export const outputDiagnosticsKey = 'hesk-editor-output-diagnostics'

/** For the windows of outputs: tells now, and whenever the editor's switch is turned. Answers how to stop. */
export function followOutputDiagnostics(tell: (isOn: boolean) => void): () => void {
  const read = () => tell(readLocal<boolean>(outputDiagnosticsKey) === true)
  const onStorage = ({ key }: StorageEvent) => key === outputDiagnosticsKey && read()
  window.addEventListener('storage', onStorage)
  read()
  return () => window.removeEventListener('storage', onStorage)
}
