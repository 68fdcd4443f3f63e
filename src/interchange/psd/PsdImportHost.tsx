import { lazy, Suspense, useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { usePsdRequest } from './psdRequest.ts'

const PsdImportDialogs = lazy(async () => ({ default: (await import('./PsdImportDialogs.tsx')).PsdImportDialogs }))

/** On the other screens a dropped PSD is a picture for the slide or the document. */
const importingModes = ['home', 'projects']

function takeDesigns(event: DragEvent): void {
  const files = Array.from(event.dataTransfer?.files ?? []).filter(({ name }) => /\.ps[db]$/i.test(name))
  if (!files.length || !importingModes.includes(useEditorStore.getState().editorMode)) return
  if (!usePsdRequest.getState().files.length) usePsdRequest.setState({ files })
}

export function PsdImportHost() {
  useEffect(() => {
    addEventListener('drop', takeDesigns)
    return () => removeEventListener('drop', takeDesigns)
  }, [])
  const { files } = usePsdRequest()
  if (!files.length) return null
  return (
    <Suspense fallback={null}>
      <PsdImportDialogs files={files} onClose={() => usePsdRequest.setState({ files: [] })} />
    </Suspense>
  )
}
