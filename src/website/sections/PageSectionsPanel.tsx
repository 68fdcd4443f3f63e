import Add from '@mui/icons-material/Add'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { paragraphsOf, readSitePage, type SiteSection } from '../sitePage.ts'
import { routeProblem } from '../siteRoutes.ts'
import { SectionPicker } from './SectionPicker.tsx'
import { SiteSectionCard } from './SiteSectionCard.tsx'
import { usePageBuild, writePage } from './usePageBuild.ts'
import { useProjectDesigns } from './useProjectDesigns.ts'

function AddSection({ slides, onAdd }: { slides: readonly StoreSlide[]; onAdd: (section: SiteSection) => void }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [picking, setPicking] = useState<'design' | 'repeater' | null>(null)
  const choose = (act: () => void) => () => (setAnchor(null), act())
  return (
    <>
      <Button
        size="small"
        color="inherit"
        startIcon={<Add />}
        onClick={(event) => setAnchor(event.currentTarget)}
        sx={{ justifySelf: 'start' }}
      >
        Add section
      </Button>
      <Menu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)}>
        <MenuItem onClick={choose(() => setPicking('design'))}>Hero from a design in this project</MenuItem>
        <MenuItem onClick={choose(() => setPicking('repeater'))}>Repeater row from a frame</MenuItem>
        <MenuItem onClick={choose(() => onAdd({ kind: 'text', content: paragraphsOf('Write something here.') }))}>
          Text
        </MenuItem>
      </Menu>
      {picking && (
        <SectionPicker
          kind={picking}
          slides={slides}
          onClose={() => setPicking(null)}
          onPick={(section) => (setPicking(null), onAdd(section))}
        />
      )}
    </>
  )
}

function BuildStatus({ file, slides }: { file: StoreFile; slides: readonly StoreSlide[] }) {
  const { failures, pending, isStale, builtCount, rebuild } = usePageBuild(file, slides)
  if (failures.length)
    return (
      <Alert severity="warning" icon={false}>
        <b>{"The page isn't rebuilding — remove or repoint the section below."}</b>
        {failures.map((reason, index) => (
          <div key={index}>{reason}</div>
        ))}
      </Alert>
    )
  if (pending)
    return (
      <Hint>{`${counted(pending, 'section')} point at a design that isn't open yet — the page still has it. Open that design once to preview it here.`}</Hint>
    )
  if (!isStale) return builtCount !== null && <Hint>{`Page updated — ${counted(builtCount, 'section')}.`}</Hint>
  return (
    <>
      <Hint>A design this page uses has changed since it was last built.</Hint>
      <Button size="small" variant="outlined" onClick={rebuild}>
        Rebuild page
      </Button>
    </>
  )
}

function PageSections({ file }: { file: StoreFile }) {
  const files = useEditorStore((state) => state.files)
  const slides = useProjectDesigns(file.id)
  const { route, sections } = readSitePage(file)!
  // As they are stored: what this version doesn't know of a section stays in it.
  const stored = Array.isArray(file.page?.sections) ? (file.page.sections as object[]) : []
  const write = (list: object[]) => writePage(file.id, { sections: JSON.parse(JSON.stringify(list)) })
  return (
    <Box
      component="section"
      data-section-panel="page-sections"
      sx={{
        display: 'grid',
        gridTemplateColumns: 'minmax(0, 1fr)',
        gap: 1.25,
        p: 1.5,
        borderBottom: '1px solid var(--border-default)',
      }}
    >
      <Typography component="h3" sx={{ fontSize: 13, fontWeight: 600 }}>
        Page Sections
      </Typography>
      <CommitTextField
        label="Route"
        value={route}
        onChange={(text) => writePage(file.id, { route: `/${text.trim().replace(/^\//, '')}` })}
      />
      {routeProblem(route) && (
        <Alert severity="warning" icon={false}>
          {routeProblem(route)}
        </Alert>
      )}
      {!sections.length && <Hint>No sections yet. Add a hero, a repeater row, or a paragraph of text.</Hint>}
      {sections.map((section, index) => (
        <SiteSectionCard
          key={`${index} ${section.kind}`}
          {...{ section, slides, files }}
          isFirst={index === 0}
          isLast={index === sections.length - 1}
          onMove={(by) => write(stored.with(index, stored[index + by]!).with(index + by, stored[index]!))}
          onRemove={() => write(stored.toSpliced(index, 1))}
          onEdit={(fields) => write(stored.with(index, { ...stored[index], ...fields }))}
        />
      ))}
      <AddSection slides={slides} onAdd={(section) => write([...stored, section])} />
      <BuildStatus file={file} slides={slides} />
    </Box>
  )
}

/** The sections of a design that is a page of the website, from top to bottom. */
export function PageSectionsPanel({ fileId }: { fileId: string }) {
  const file = useEditorStore((state) => state.files.find(({ id }) => id === fileId))
  return file && readSitePage(file) && <PageSections key={fileId} file={file} />
}
