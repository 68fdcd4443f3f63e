import DashboardCustomizeOutlined from '@mui/icons-material/DashboardCustomizeOutlined'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useEffect } from 'react'
import { projectStarted } from '../../projects/projectStart.ts'
import { runCommand } from '../../ui/commands/registry.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useEmptyProjectInvitation } from '../projects/useEmptyProjectInvitation.ts'
import { defaultLayoutTheme } from '../../hooks/home/homePage.ts'
import { SurfaceContext } from '../../ui/surface/surface.ts'
import { headerLook, SurfacePage } from '../../ui/surface/SurfacePage.tsx'
import { useHomeLayoutController } from './useHomeLayoutController.ts'
import { loadLinkedDocuments, useDocLinks } from '../../documents/index.ts'

const LayoutEditor = lazy(async () => ({ default: (await import('../../ui/surface/LayoutEditor.tsx')).LayoutEditor }))
const PackPreview = lazy(async () => ({ default: (await import('../widgets/PackPreview.tsx')).PackPreview }))
const LinkedDocuments = lazy(async () => ({ default: await loadLinkedDocuments() }))

function ShownPage() {
  const hasLinks = useDocLinks().length > 0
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
      {hasLinks && (
        <Box sx={{ px: 3, pb: 2, maxHeight: '30%', overflowY: 'auto' }}>
          <Suspense>
            <LinkedDocuments />
          </Suspense>
        </Box>
      )}
    </>
  )
}

/** Where everything begins: what there is already, and the ways to something new. */
export function DashboardMode() {
  const isEditing = useEditorStore((state) => state.homeEditingLayout)
  const packSlug = useEditorStore((state) => state.homeActivePackSlug)
  const surface = useHomeLayoutController()
  const { pageBgColor } = surface.page.theme ?? defaultLayoutTheme
  // The start may still make a first project.
  useEffect(() => void projectStarted().then(() => useEditorStore.getState().homeInitLayout()), [])
  return (
    <Box component="main" sx={{ height: '100%', display: 'flex', flexDirection: 'column', bgcolor: pageBgColor }}>
      <SurfaceContext value={surface}>
        <Suspense fallback={<ShownPage />}>
          {isEditing ? <LayoutEditor title="Edit Home Screen" /> : <ShownPage />}
        </Suspense>
      </SurfaceContext>
      <Suspense>{packSlug && <PackPreview slug={packSlug} />}</Suspense>
    </Box>
  )
}
