import AnimationOutlined from '@mui/icons-material/AnimationOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import { useState } from 'react'
import { MotionEditorPopover } from '../../../editor/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { TextBuildSpec } from '../../../model/records.ts'
import { textBuildLabel } from '../../../motion/editing/labels.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { repaintOverlaysOnOutputs } from '../air/posting.ts'
import { ovcSetSlideTextBuild } from '../deck/deckEdits.ts'
import { consolePorts, type OverlayEntry } from '../ports.ts'
import { IconAction } from '../screens/controls.tsx'
import { editSlideInDesign, openForDesign } from '../screens/editInDesign.ts'
import { overlayLibraryFile, setOverlaySlideTextBuild, withTextBuild } from './overlayLibrary.ts'
import { overridesTemplate, useTemplateTextBuild } from './templateTextBuild.ts'

const { getState } = useEditorStore

export const isOfLibrary = ({ slide }: OverlayEntry): boolean => getState().ctrlOverlayLibrarySlides.includes(slide)

async function storeBuild(entry: OverlayEntry, build: TextBuildSpec | undefined): Promise<void> {
  const { slide, source } = entry
  if (source === 'deck') return ovcSetSlideTextBuild(slide.id, build).then(() => {})
  if (isOfLibrary(entry)) {
    if (!(await setOverlaySlideTextBuild(slide.id, build)))
      toastService.error('The overlay library could not be saved.')
    return
  }
  getState().ctrlSetPouredOverlaySlide(slide.id, withTextBuild(slide, build))
  await Promise.all([consolePorts.showControl.keepOverlayBuild(slide.id, build), repaintOverlaysOnOutputs()])
}

async function edit(entry: OverlayEntry, name: string): Promise<unknown> {
  const { slide, source, projectPath } = entry
  if (source === 'deck') return editSlideInDesign(slide.id)
  if (isOfLibrary(entry)) return openForDesign(projectPath, overlayLibraryFile(projectPath!), slide.id)
  if (source === 'added')
    return toastService.info(
      `“${name}” lives on its button — right-click the button ▸ Save to Overlays… to edit it as a file.`,
    )
  getState().setEditorMode('design')
  return toastService.info(`“${name}” comes from your active theme — edit its templates in Design.`)
}

function TextAnimation({ entry, name }: { entry: OverlayEntry; name: string }) {
  const formatId = useEditorStore((state) => state.ovcActiveFormatId)
  const globalBuild = useEditorStore((state) => state.ctrlGlobalTextBuild) ?? undefined
  const [isOpen, setOpen] = useState(false)
  const { textBuild, layers } = pickVariantEntry(entry.slide, formatId)?.[1] ?? {}
  const template = useTemplateTextBuild(entry.slide, formatId)
  const overrides = overridesTemplate(textBuild, template)
  const label = `Text animation for ${name}`
  return (
    <>
      <IconAction
        label={label}
        tip={overrides ? `${label} — overrides global` : label}
        Icon={AnimationOutlined}
        color={overrides ? 'primary' : 'default'}
        onClick={() => setOpen(true)}
      />
      <MotionEditorPopover
        open={isOpen}
        onClose={() => setOpen(false)}
        kind="build"
        scopeLabel="This overlay"
        bandLabel="Overlays"
        canClear
        value={textBuild}
        previewLayers={layers}
        inheritFrom={{
          scope: template ? 'theme' : 'global',
          summary: textBuildLabel(template ?? globalBuild ?? { type: 'none' }),
        }}
        onCommit={(build) => void storeBuild(entry, build ? { ...build } : template)}
      />
    </>
  )
}

/** The two buttons of an overlay's row. */
export function OverlayEdits({ entry, name }: { entry: OverlayEntry; name: string }) {
  return (
    <>
      {entry.source !== 'theme' && !entry.edit && <TextAnimation entry={entry} name={name} />}
      <IconAction
        label={`Edit ${name}`}
        Icon={EditOutlined}
        onClick={() => (entry.edit ? entry.edit() : edit(entry, name))}
      />
    </>
  )
}
