import ArrowBack from '@mui/icons-material/ArrowBack'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type ReactNode } from 'react'
import { hydratePack } from '../../hooks/packs/packHydration.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { onPackFilesChanged } from '../../services/packs/packFolder.ts'
import { useLibraryActions } from '../library/libraryActions.ts'
import { EmptyNote, Grid, matches } from '../parts.tsx'
import {
  downloadAllClips,
  formatLabels,
  makePackActiveTheme,
  openPackAsProject,
  useDownloadShares,
} from './packActions.ts'
import type { ClipFormat, PackName } from './packActions.ts'
import { readPackContents, type PackContents } from './packContents.ts'
import { PackStatus } from './PackStatus.tsx'
import { PackClipTile, PackDesignSlideTile, PackSlideTile } from './packTiles.tsx'

/** What is on the disk shows at once; a pack that is not here yet brings its previews first. */
function usePackContents(slug: string) {
  const [contents, setContents] = useState<PackContents | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  useEffect(() => {
    let newest = 0
    const read = async () => {
      const turn = ++newest
      const found = await readPackContents(slug)
      if (turn === newest) setContents(found)
    }
    const open = async () => {
      const entry = useEditorStore.getState().installedPacks[slug]
      if (entry) await read()
      if (entry?.hydration === 'full') return
      // Without a connection, what is here is still of use.
      await hydratePack(slug, 'previews').catch((error: unknown) => (entry ? null : Promise.reject(error as Error)))
      await read()
    }
    const failed = (error: unknown) => setProblem(error instanceof Error ? error.message : 'Download failed')
    open().catch(failed)
    return onPackFilesChanged((changed) => changed === slug && void read().catch(failed))
  }, [slug])
  return { contents, problem }
}

const Part = ({ title, count, children }: { title: string; count: number; children: ReactNode }) =>
  count > 0 && (
    <Box component="section" aria-label={title}>
      <Typography variant="subtitle2" sx={{ mb: 0.75 }}>
        {title} ({count})
      </Typography>
      {children}
    </Box>
  )

function PackButtons({ pack, contents: { path, clips, designs } }: { pack: PackName; contents: PackContents }) {
  const isWhole = useEditorStore((state) => state.installedPacks[pack.slug]?.hydration === 'full')
  const isDownloading = useDownloadShares((shares) => shares[pack.slug] !== undefined)
  const formats = Object.keys(formatLabels) as ClipFormat[]
  const lacking = formats.filter((format) => clips.some(({ renditions }) => renditions[format]?.local === false))
  const button = (label: string, act: () => unknown) => (
    <Button
      key={label}
      size="small"
      variant="outlined"
      disabled={isDownloading}
      onClick={() => void act()}
      sx={{ flex: 'auto' }}
    >
      {label}
    </Button>
  )
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75, '&:empty': { display: 'none' } }}>
      {lacking.map((format) =>
        button(`Download all in ${formatLabels[format]}`, () => downloadAllClips(pack, clips, format)),
      )}
      {isWhole && designs.length > 0 && button('Use as theme', () => makePackActiveTheme(path, pack.name))}
      {isWhole && designs.length > 0 && button('Open as project', () => openPackAsProject(path))}
    </Box>
  )
}

function Contents({ pack, contents, query }: { pack: PackName; contents: PackContents; query: string }) {
  const { isPicking } = useLibraryActions()
  const { slug } = pack
  const clips = contents.clips.filter(({ filename }) => matches(filename, query))
  const slides = contents.slides.filter(({ label }) => matches(label, query))
  const designs = isPicking ? [] : contents.designs.filter(({ name }) => matches(name ?? '', query))
  return (
    <>
      {!isPicking && <PackButtons pack={pack} contents={contents} />}
      {!clips.length && !slides.length && !designs.length && <EmptyNote title="Nothing to show here" />}
      <Part title="Clips" count={clips.length}>
        <Grid items={clips}>{(clip) => <PackClipTile key={clip.id} clip={clip} />}</Grid>
      </Part>
      <Part title="Pictures" count={slides.length}>
        <Grid items={slides}>
          {(slide) => <PackSlideTile key={slide.exportRel ?? slide.slideNumber} slug={slug} slide={slide} />}
        </Grid>
      </Part>
      <Part title="Designs" count={designs.length}>
        <Grid items={designs}>
          {(slide) => <PackDesignSlideTile key={slide.id} slug={slug} path={contents.path} slide={slide} />}
        </Grid>
      </Part>
    </>
  )
}

export function PackView({ pack, query, onBack }: { pack: PackName; query: string; onBack: () => void }) {
  const { contents, problem } = usePackContents(pack.slug)
  return (
    <>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
        <IconButton autoFocus size="small" aria-label="All collections" onClick={onBack}>
          <ArrowBack fontSize="small" />
        </IconButton>
        <Typography noWrap title={pack.name} sx={{ flex: 1, fontWeight: 600 }}>
          {pack.name}
        </Typography>
        <PackStatus pack={pack} />
      </Box>
      {problem && <EmptyNote title="This pack can't be shown">{problem}</EmptyNote>}
      {!problem && !contents && <CircularProgress aria-label="Loading" size={24} sx={{ mx: 'auto', mt: 3 }} />}
      {contents && <Contents pack={pack} contents={contents} query={query} />}
    </>
  )
}
