import CircularProgress from '@mui/material/CircularProgress'
import { useEffect, useState } from 'react'
import type { NdiSourceInfo } from '../../../bridge/areas/liveInputs.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Hint, stackLook } from '../../ui/fields/fieldLayout.tsx'
import { iconOfInput } from './inputKinds.tsx'
import { SourceOptionCard } from './sourceCards.tsx'

/** A text says why nobody can look for them. */
function useNdiSources(): NdiSourceInfo[] | string {
  const finder = globalThis.desktopAPI?.liveInputs.ndi
  const [sources, setSources] = useState<NdiSourceInfo[] | string>(finder ? [] : 'NDI browsing needs the desktop app.')
  useEffect(() => {
    if (!finder) return undefined
    const stop = finder.onSources(setSources)
    finder.browseStart().then(
      (first) => first.length && setSources(first),
      (error: Error) => setSources(error.message),
    )
    return () => {
      stop()
      finder.browseStop().catch(() => {})
    }
  }, [finder])
  return sources
}

interface Props {
  selectedName: string
  onPick: (source: NdiSourceInfo) => void
  onClose: () => void
}

export function NdiSourcePicker({ selectedName, onPick, onClose }: Props) {
  const found = useNdiSources()
  const sources = typeof found === 'string' ? null : found
  return (
    <DialogFrame title="NDI sources" maxWidth="xs" onClose={onClose} contentSx={stackLook}>
      {typeof found === 'string' && <Hint>{found}</Hint>}
      {sources?.length === 0 && (
        <Hint>
          <CircularProgress size={12} sx={{ mr: 1 }} />
          Looking for NDI sources on your network…
        </Hint>
      )}
      {sources?.map((source) => (
        <SourceOptionCard
          key={source.name}
          icon={iconOfInput('ndi')}
          label={source.senderName || source.name}
          sublabel={source.name}
          isChosen={source.name === selectedName}
          onClick={() => onPick(source)}
        />
      ))}
    </DialogFrame>
  )
}
