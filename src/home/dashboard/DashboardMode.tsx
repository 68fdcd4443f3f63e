import DashboardCustomizeOutlined from '@mui/icons-material/DashboardCustomizeOutlined'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useEffect } from 'react'
import { projectStarted, runCommand } from '../../app/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useEmptyProjectInvitation } from '../projects/useEmptyProjectInvitation.ts'
import { headerLook, SurfacePage, useLayoutTheme } from './SurfacePage.tsx'

const LayoutEditor = lazy(async () => ({ default: (await import('./LayoutEditor.tsx')).LayoutEditor }))
const PackPreview = lazy(async () => ({ default: (await import('../widgets/PackPreview.tsx')).PackPreview }))

function ShownPage() {
  const invitation = useEmptyProjectInvitation()
  return (
    <>
      <Box sx={headerLook}>
        <Typography variant="h1" noWrap sx={{ flex: 1 }}>
          {invitation ?? 'What would you like to do?'}
        </Typography>
        <Tooltip title="Edit Home Screen">
          <IconButton onClick={() => void runCommand('home:edit-layout')} sx={{ color: 'text.secondary' }}>
            <DashboardCustomizeOutlined fontSize="small" />
          </IconButton>
        </Tooltip>
      </Box>
      <SurfacePage />
    </>
  )
}

/** Where everything begins: what there is already, and the ways to something new. */
export function DashboardMode() {
  const isEditing = useEditorStore((state) => state.homeEditingLayout)
  const packSlug = useEditorStore((state) => state.homeActivePackSlug)
  const { pageBgColor } = useLayoutTheme()
  // The start may still make a first project.
  useEffect(() => void projectStarted().then(() => useEditorStore.getState().homeInitLayout()), [])
  return (
    <Box component="main" sx={{ height: '100%', display: 'flex', flexDirection: 'column', bgcolor: pageBgColor }}>
      <Suspense fallback={<ShownPage />}>{isEditing ? <LayoutEditor /> : <ShownPage />}</Suspense>
      <Suspense>{packSlug && <PackPreview slug={packSlug} />}</Suspense>
    </Box>
  )
}
