import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { openSiteComponents } from '../components/openSiteComponents.ts'
import { ComponentPreview } from './ComponentPreview.tsx'
import { PublishResultView } from './PublishResultView.tsx'
import { refreshSiteLocation, runSitePublish, useSitePublishing, type PublishMode } from './sitePublishing.ts'

const runs: [PublishMode, label: string, hint: string][] = [
  ['dry', 'Dry run', 'Checks everything and uploads nothing'],
  ['rebuild', 'Rebuild all', 'Publishes, and draws the pictures of every pack anew'],
  ['publish', 'Publish', 'Draws only the packs that have changed'],
]

function RunButtons() {
  const { running, progress } = useSitePublishing()
  return (
    <>
      <Box sx={{ display: 'flex', gap: 1 }}>
        {runs.map(([mode, label, hint]) => (
          <Button
            key={mode}
            aria-label={label}
            title={hint}
            variant={mode === 'publish' ? 'contained' : 'outlined'}
            disabled={running !== null}
            onClick={() => void runSitePublish(mode)}
          >
            {label}
          </Button>
        ))}
      </Box>
      {progress && (
        <div role="status">
          <LinearProgress
            aria-hidden
            variant={progress.total ? 'determinate' : 'indeterminate'}
            value={(100 * progress.done) / (progress.total || 1)}
          />
          <Typography variant="caption" color="textSecondary">
            {progress.text}
          </Typography>
        </div>
      )}
    </>
  )
}

/** Publishes the website that the Site Components project designs. */
export function SitePanel({ onClose }: { onClose: () => void }) {
  const { location, last } = useSitePublishing()
  useEffect(() => void refreshSiteLocation(), [])
  if (!location) return null
  const open = () => (onClose(), void openSiteComponents())
  const browse = () => {
    onClose()
    useEditorStore.getState().navigateTo({ screen: 'home' })
    useEditorStore.getState().setEditorMode('packs')
  }
  return (
    <Box sx={{ display: 'grid', gap: 2 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 2 }}>
        <Typography color="textSecondary" sx={{ flex: 1, minWidth: 0, overflowWrap: 'anywhere' }}>
          {location.state === 'ready'
            ? `The website is designed in “${location.name}”.`
            : 'The website is designed in a project of its own.'}
        </Typography>
        <Button color="inherit" onClick={open}>
          {location.state === 'ready' ? 'Open project' : 'Create project'}
        </Button>
      </Box>
      {location.state === 'unavailable' && <Alert severity="warning">{location.reason}</Alert>}
      {location.state === 'ready' && <RunButtons />}
      {last && <PublishResultView {...last} onOpenInBrowse={browse} />}
      {location.state === 'ready' && <ComponentPreview projectPath={location.path} />}
    </Box>
  )
}
