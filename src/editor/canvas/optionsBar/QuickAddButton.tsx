import AddIcon from '@mui/icons-material/Add'
import { lazy, Suspense, useState } from 'react'
import { BarButton } from './barParts.tsx'

const QuickAddMenu = lazy(() => import('./QuickAddMenu.tsx'))

export function QuickAddButton() {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <BarButton
        title="Quick Add — search effects, layers, actions"
        aria-haspopup="menu"
        startIcon={<AddIcon />}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        Quick Add
      </BarButton>
      <Suspense>{anchor && <QuickAddMenu anchor={anchor} onClose={() => setAnchor(null)} />}</Suspense>
    </>
  )
}
