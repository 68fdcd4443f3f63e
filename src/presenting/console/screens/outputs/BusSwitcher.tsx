import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import type { ReactNode } from 'react'
import type { ConsoleBus } from '../../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { slideTitleIn } from '../../../../model/slides.ts'
import { useSlideStill } from '../../../../previews/useSlideStill.ts'
import { ovcSetBusMode, ovcTake, previewedScene } from '../../air/buses.ts'
import { deckStills } from '../../deck/deckStills.ts'
import type { SceneRef } from '../../deck/scenes.ts'
import { RendererFeedCanvas } from '../../program/RendererFeedCanvas.tsx'
import { caption, oneLine } from '../controls.tsx'

const THUMB_HEIGHT_PX = 45

const SwitcherThumb = ({ side, label, children }: { side: string; label: string | undefined; children: ReactNode }) => (
  <Box sx={{ width: 80 }}>
    <Box
      sx={{
        position: 'relative',
        height: THUMB_HEIGHT_PX,
        overflow: 'hidden',
        bgcolor: '#000000',
        outline: '1px solid var(--border-strong)',
        borderRadius: '3px',
      }}
    >
      {children}
    </Box>
    <Box title={side} sx={{ ...caption, ...oneLine, fontSize: 11 }}>
      {label ?? side}
    </Box>
  </Box>
)

function SceneStill({ scene: { fileId, slideId } }: { scene: SceneRef }) {
  const formatId = useEditorStore((state) => state.ovcActiveFormatId)
  const shownId = useEditorStore((state) =>
    state.ovcActivePresentationFile?.id === fileId ? state.ovcActivePresentationFileId : null,
  )
  const { url, place } = useSlideStill({ fileId: shownId ?? fileId, slideId, formatId }, null, deckStills)
  return <Box ref={place} sx={{ height: '100%', background: url ? `center / cover url("${url}")` : 'none' }} />
}

function BusRow({ bus: { id, name, mode, renderSourceIds }, isPrimary }: { bus: ConsoleBus; isPrimary: boolean }) {
  const meta = useEditorStore((state) => state.ovcBusSceneMeta[id])
  const feed = useEditorStore(
    (state) => renderSourceIds.map((sourceId) => state.ovcFeedRenderStates[sourceId]).find(Boolean) ?? null,
  )
  const liveName = useEditorStore(({ ovcLiveSlide: live }) => live && slideTitleIn(live.file.slides, live.slideId))
  const scene = previewedScene(id)
  const isAside = !isPrimary && mode === 'own'
  return (
    <Box role="group" aria-label={name} sx={{ display: 'flex', alignItems: 'center', gap: 1.5, py: 0.5 }}>
      <Box sx={{ ...oneLine, width: 110, fontSize: 13, fontWeight: 700 }}>{name}</Box>
      <SwitcherThumb side="Program" label={(isAside ? meta?.program?.slideName : liveName) ?? undefined}>
        <RendererFeedCanvas state={feed} tileHeightPx={THUMB_HEIGHT_PX} emptyLabel="" />
      </SwitcherThumb>
      <SwitcherThumb side="Preview" label={meta?.preview?.slideName}>
        {scene && <SceneStill scene={scene} />}
      </SwitcherThumb>
      <Button
        size="small"
        variant="outlined"
        aria-label={`Take on ${name}`}
        disabled={!scene}
        onClick={() => void ovcTake(id)}
      >
        Take
      </Button>
      {isAside && (
        <Button size="small" onClick={() => void ovcSetBusMode(id, 'follow')}>
          Follow program
        </Button>
      )}
    </Box>
  )
}

/** With one bus there is nothing to switch. */
export function BusSwitcher() {
  const buses = useEditorStore((state) => state.ovcWorkspace!.buses)
  if (buses.length < 2) return null
  return (
    <Box component="section" aria-label="Buses">
      {buses.map((bus, index) => (
        <BusRow key={bus.id} bus={bus} isPrimary={index === 0} />
      ))}
      <Box sx={caption}>Right-click a slide to preview it on a bus.</Box>
    </Box>
  )
}
