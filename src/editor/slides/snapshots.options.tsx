import ExpandMoreIcon from '@mui/icons-material/ExpandMore'
import { lazy, Suspense, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { BarButton, type ToolOptions } from '../canvas/optionsBar/barParts.tsx'

const SnapshotList = lazy(() => import('./SnapshotList.tsx'))

function SnapshotButton() {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const name = useEditorStore((state) =>
    state.activeSnapshotId_v2 === 'main' ? 'Main' : state.getCurrentVariant()?.snapshotName || 'Unnamed',
  )
  return (
    <>
      <BarButton
        title="Keep other versions of this slide, and go between them"
        aria-haspopup="dialog"
        endIcon={<ExpandMoreIcon />}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        {`Snapshot: ${name}`}
      </BarButton>
      <Suspense>{anchor && <SnapshotList anchor={anchor} onClose={() => setAnchor(null)} />}</Suspense>
    </>
  )
}

export default {
  order: 100,
  isFor: ({ activeTool }) => activeTool === 'select',
  Options: SnapshotButton,
} satisfies ToolOptions
