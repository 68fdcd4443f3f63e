import { lazy, Suspense } from 'react'
import type { MotionEditorProps } from './MotionEditor.tsx'

const MotionEditor = lazy(() => import('./MotionEditor.tsx'))

/** The large editor of one text build or one transition. It is loaded when it is first opened. */
export const MotionEditorPopover = ({ open = true, ...editor }: MotionEditorProps & { open?: boolean }) =>
  open && (
    <Suspense>
      <MotionEditor {...editor} />
    </Suspense>
  )
