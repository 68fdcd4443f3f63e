import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import type { Layer } from '../../layers/layer.ts'
import { errorText } from '../../services/app/errorText.ts'
import { LayersPicture } from '../../ui/preview/LayersPicture.tsx'
import { pourSiteComponentPreview, withCover } from '../components/componentPreview.ts'
import { navRole } from '../components/navDesign.ts'
import { fetchSiteCatalogRows } from '../components/siteComponentsProject.ts'
import { loadSiteProject } from '../publish/publishSite.ts'
import type { SiteTemplate, SiteTemplates } from '../publish/siteTemplates.ts'

type Preview = { layers: Layer[]; title: string; fromCache: boolean } | { error: string }

async function loadComponentPreview({ componentId, layers: templateLayers, format }: SiteTemplate): Promise<Preview> {
  try {
    const {
      rows: [row],
      fromCache,
    } = await fetchSiteCatalogRows()
    if (!row) return { error: "Can't reach the catalog" }
    const { slides } = await pourSiteComponentPreview({ componentId, templateLayers, format, row })
    return { layers: withCover(slides[0]?.layers ?? [], row.coverUrl), title: row.title, fromCache }
  } catch (error) {
    console.warn('[SitePanel] catalog fetch failed', error)
    return { error: "Can't reach the catalog — check your connection and try again." }
  }
}

function PouredPreview({ template }: { template: SiteTemplate }) {
  const [preview, setPreview] = useState<Preview>()
  useEffect(() => void loadComponentPreview(template).then(setPreview), [template])
  if (preview && 'error' in preview) return <Alert severity="warning">{preview.error}</Alert>
  if (!preview) return <Typography color="textSecondary">Reading the catalog…</Typography>
  return (
    <>
      <LayersPicture
        layers={preview.layers}
        canvasSize={template.format}
        backgroundColor="#101010"
        alt="Poured preview"
      >
        Rendering…
      </LayersPicture>
      <Typography variant="caption" color="textSecondary">
        {`With “${preview.title}”${preview.fromCache ? ', from a cached catalog' : ''}`}
      </Typography>
    </>
  )
}

/** The project's components, and the chosen one with a pack of the catalogue in it. */
export function ComponentPreview({ projectPath }: { projectPath: string }) {
  const [site, setSite] = useState<SiteTemplates | string>()
  const [chosenId, choose] = useState<string>()
  useEffect(
    () => void loadSiteProject(projectPath).then(setSite, (error: unknown) => setSite(errorText(error))),
    [projectPath],
  )
  if (typeof site !== 'object') return site ? <Alert severity="error">{site}</Alert> : null
  const nav = site.files.find(({ file }) => file.slides.some(({ designRole }) => designRole === navRole))
  const listed = [...site.templates.values(), ...(nav ? [{ componentId: navRole, filename: nav.filename }] : [])]
  const shownId = chosenId ?? listed[0]?.componentId
  const template = site.templates.get(shownId ?? '')
  return (
    <>
      {site.problems.map((problem) => (
        <Alert key={problem} severity="warning">
          {problem}
        </Alert>
      ))}
      <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 220px', gap: 3, alignItems: 'start' }}>
        <List dense disablePadding aria-label="Components">
          {listed.map(({ componentId, filename }) => (
            <ListItemButton
              key={componentId}
              selected={componentId === shownId}
              onClick={() => choose(componentId)}
              sx={{ borderRadius: 1 }}
            >
              <ListItemText primary={filename.replace(/\.hesk$/, '')} secondary={componentId} />
            </ListItemButton>
          ))}
        </List>
        <div>{template && <PouredPreview key={shownId} template={template} />}</div>
      </Box>
    </>
  )
}
