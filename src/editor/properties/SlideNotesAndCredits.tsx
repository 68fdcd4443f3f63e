import { useMemo, useState, type ReactNode } from 'react'
import { commitSlideNotes, SlideNotesEditor } from '../../ui/notes/SlideNotesEditor.tsx'
import { CreditsList } from '../../ui/notes/CreditsList.tsx'
import { rollUpCredits } from '../../content/credits.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { SectionFrame } from './SectionFrame.tsx'

interface BlockProps {
  sectionKey: string
  title: string
  isOpenAtFirst: boolean
  children: ReactNode
}
function SlideBlock({ isOpenAtFirst, ...block }: BlockProps) {
  const [isOpen, setIsOpen] = useState(isOpenAtFirst)
  return <SectionFrame {...block} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} />
}

export function SlideNotesSection({ slideId }: { slideId: string }) {
  const notes = useEditorStore((state) => state.slides.find(({ id }) => id === slideId)?.notes ?? '')
  return (
    <SlideBlock sectionKey="slide-notes" title="Notes" isOpenAtFirst={notes !== ''}>
      <SlideNotesEditor value={notes} onCommit={(text) => commitSlideNotes(slideId, text)} />
    </SlideBlock>
  )
}

export function SlideCreditsSection({ slideId }: { slideId: string }) {
  const slide = useEditorStore((state) => state.slides.find(({ id }) => id === slideId))
  const credits = useMemo(() => (slide ? rollUpCredits(slide) : []), [slide])
  return (
    <SlideBlock sectionKey="slide-credits" title="Credits" isOpenAtFirst={credits.length > 0}>
      <CreditsList
        credits={credits}
        emptyText="Not known for this slide. Scripture and songs bring their own when you import them."
      />
    </SlideBlock>
  )
}
