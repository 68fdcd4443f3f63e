import type { Editor } from '@tiptap/core'
import { Suspense, useEffect, useState } from 'react'
import { ScripturePanel } from '../../editor/quickCreate/index.ts'

/** Opens when a command or the search asks for a passage. */
export function ScriptureLookup({ editor }: { editor: Editor }) {
  const [reference, setReference] = useState<string | null>(null)
  useEffect(() => {
    const open = (event: Event) =>
      setReference((event as CustomEvent<{ reference?: string } | null>).detail?.reference ?? '')
    addEventListener('open-scripture-panel', open)
    return () => removeEventListener('open-scripture-panel', open)
  }, [])
  if (reference === null) return null
  return (
    <Suspense>
      <ScripturePanel
        reference={reference}
        onInsert={(html) => editor.chain().focus().insertContent(`${html}<p></p>`).run()}
        onClose={() => setReference(null)}
      />
    </Suspense>
  )
}
