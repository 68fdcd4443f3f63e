import { MotionEditorPopover } from '../../../editor/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide, TextBuildSpec, StoredTransition } from '../../../model/records.ts'
import { textBuildLabel, transitionLabel } from '../../../motion/editing/labels.ts'
import {
  ovcSetSlideTextBuild,
  ovcSetSlideTransition,
  ovcUpdateHeskPresentationSettings as patch,
} from '../deck/deckEdits.ts'

export type MotionKind = 'transition' | 'build'
export const motionOfDeck = ({ presentationSettings: settings }: HeskFile) => ({
  transition: settings?.['defaultTransition'] as StoredTransition | undefined,
  textBuild: settings?.['defaultTextBuild'] as TextBuildSpec | undefined,
})

interface Props {
  deck: HeskFile
  /** Without one, what the presentation's slides do that say nothing else. */
  slide?: HeskSlide
  kind: MotionKind
  onClose: () => void
}
export function DeckMotionEditor({ deck, slide, kind, onClose }: Props) {
  const formatId = useEditorStore((state) => state.ovcActiveFormatId)
  const globalTransition = useEditorStore((state) => state.ctrlGlobalTransitions.slide)
  const globalBuild = useEditorStore((state) => state.ctrlGlobalTextBuild) ?? { type: 'none' }
  const variant = slide && pickVariantEntry(slide, formatId)?.[1]
  const own = slide ? variant : motionOfDeck(deck)
  const above = slide && motionOfDeck(deck)
  const scopeOf = (ofDeck: unknown) => (ofDeck ? ('presentation' as const) : ('global' as const))
  const transition = {
    value: own?.transition,
    canClear: true,
    inheritFrom: { scope: scopeOf(above?.transition), summary: transitionLabel(above?.transition ?? globalTransition) },
    onCommit: (chosen: object | undefined) => {
      const to = chosen && ({ ...chosen } as StoredTransition)
      void (slide ? ovcSetSlideTransition(slide.id, to) : patch({ defaultTransition: to }))
    },
  }
  const build = {
    value: own?.textBuild,
    canClear: true,
    inheritFrom: { scope: scopeOf(above?.textBuild), summary: textBuildLabel(above?.textBuild ?? globalBuild) },
    onCommit: (to: TextBuildSpec | undefined) =>
      void (slide ? ovcSetSlideTextBuild(slide.id, to) : patch({ defaultTextBuild: to })),
  }
  const shared = { scopeLabel: slide ? 'This slide' : 'This presentation', previewLayers: variant?.layers, onClose }
  return kind === 'build' ? (
    <MotionEditorPopover kind="build" {...shared} {...build} />
  ) : (
    <MotionEditorPopover {...shared} {...transition} />
  )
}
