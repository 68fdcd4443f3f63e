import AnimationOutlined from '@mui/icons-material/AnimationOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { lazy, Suspense, useState } from 'react'
import { livePalette } from '../../../../app/index.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { pickVariantEntry } from '../../../../services/projectFolder/model/pickVariantEntry.ts'
import { listOverlays } from '../../air/overlayBundle.ts'
import { ovcToggleOverlay } from '../../air/overlays.ts'
import { ovcSetSlideTextBuild } from '../../deck/deckEdits.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import type { OverlayEntry } from '../../ports.ts'
import { caption, focusRing, IconAction, oneLine, useChoiceMenu } from '../controls.tsx'
import { editSlideInDesign } from '../editInDesign.ts'
import { textBuildEntries } from '../motionChoices.ts'

const AddSlides = lazy(async () => ({ default: (await import('../grid/AddSlides.tsx')).AddSlidesToDeck }))
const sourceLabels = { deck: 'This presentation', theme: 'Theme', added: 'Added' }

function OverlayEdits({ slide, name }: Pick<OverlayEntry, 'slide'> & { name: string }) {
  const formatId = useEditorStore((state) => state.ovcActiveFormatId)
  const build = pickVariantEntry(slide, formatId)?.[1].textBuild
  const [openMenu, menu] = useChoiceMenu(() => textBuildEntries(build, (to) => ovcSetSlideTextBuild(slide.id, to)))
  const overrides = Boolean(build?.type) && build?.type !== 'none'
  const label = `Text animation for ${name}`
  return (
    <>
      <IconAction
        label={label}
        tip={overrides ? `${label} — overrides global` : label}
        Icon={AnimationOutlined}
        color={overrides ? 'primary' : 'default'}
        onClick={openMenu}
      />
      <IconAction label={`Edit ${name}`} Icon={EditOutlined} onClick={() => void editSlideInDesign(slide.id)} />
      {menu}
    </>
  )
}

function OverlayRow({ slide, source, isOfDeck, canEdit }: OverlayEntry & { isOfDeck: boolean; canEdit: boolean }) {
  const isShown = useEditorStore((state) => state.ovcActiveOverlayIds.includes(slide.id))
  const isLeaving = useEditorStore((state) => slide.id in state.ovcOverlayLeaving)
  const name = slide.name || slide.id
  const origin = source === 'deck' && !isOfDeck ? 'Another presentation' : sourceLabels[source]
  return (
    <Box
      component="li"
      sx={{
        display: 'flex',
        alignItems: 'center',
        pr: 0.5,
        bgcolor: isShown ? `${livePalette.error}38` : livePalette.surfaceElevated,
        border: `1px solid ${isShown ? livePalette.error : 'transparent'}`,
        borderRadius: 'var(--radius-md)',
      }}
    >
      <ButtonBase
        aria-label={`${name} overlay`}
        aria-pressed={isShown}
        onClick={() => void ovcToggleOverlay(slide.id)}
        sx={{ flex: 1, minWidth: 0, display: 'block', px: 1, py: 0.5, textAlign: 'left', ...focusRing }}
      >
        <Box sx={{ ...oneLine, fontSize: 13 }}>{name}</Box>
        <Box sx={{ ...caption, fontSize: 11 }}>{isLeaving ? 'Leaving…' : isShown ? 'On air' : origin}</Box>
      </ButtonBase>
      {isOfDeck && canEdit && <OverlayEdits slide={slide} name={name} />}
    </Box>
  )
}

/** What can be put over the slide on air. */
export function OverlaysPanel() {
  const deck = useEditorStore((state) => state.ovcActivePresentationFile)
  const projectPath = useEditorStore((state) => state.ovcActivePresentationProjectPath)
  const count = useEditorStore((state) => state.ovcCurrentPresentationSlides.length)
  const canEdit = useEditorStore(canEditDeck) && deck !== null
  // One of another presentation is listed for as long as it is on.
  useEditorStore((state) => state.ovcActiveOverlayIds)
  const [isAdding, setAdding] = useState(false)
  const overlays = listOverlays({ ovcActivePresentationFile: deck, ovcActivePresentationProjectPath: projectPath })
  return (
    <>
      <Box
        component="ul"
        sx={{ display: 'grid', gridTemplateColumns: '100%', gap: 0.5, listStyle: 'none', m: 0, p: 0 }}
      >
        {overlays.map((entry) => (
          <OverlayRow
            key={entry.slide.id}
            {...entry}
            isOfDeck={deck?.slides.includes(entry.slide) ?? false}
            canEdit={canEdit}
          />
        ))}
      </Box>
      {!overlays.length && (
        <Box sx={caption}>No overlays yet. Mark a slide as an overlay to add it here, or click Add overlay… below.</Box>
      )}
      <Button size="small" disabled={!canEdit} onClick={() => setAdding(true)} sx={{ mt: 0.5 }}>
        Add overlay…
      </Button>
      <Suspense fallback={null}>
        {isAdding && <AddSlides position={count} asOverlay onClose={() => setAdding(false)} />}
      </Suspense>
    </>
  )
}
