import { lazy, Suspense, useEffect, useState } from 'react'
import { hasHost } from '../../../services/app/hasHost.ts'
import type { TextMenuRequest } from './TextMenu.tsx'

const TextMenu = lazy(async () => ({ default: (await import('./TextMenu.tsx')).TextMenu }))
const textInputs = ['range', 'color', 'checkbox', 'radio', 'button', 'file'].map((type) => `[type=${type}]`).join()
const editable = `textarea:read-write, [contenteditable]:read-write, input:read-write:not(${textInputs})`

/** The menu of a right click in a text. Without the host the browser shows its own. */
export function TextMenuHost() {
  const [request, setRequest] = useState<TextMenuRequest | null>(null)
  useEffect(() => {
    if (!hasHost()) return
    const open = ({ target, defaultPrevented, clientX: x, clientY: y, timeStamp }: MouseEvent) => {
      const field = target instanceof Element ? target.closest<HTMLElement>(editable) : null
      if (!defaultPrevented && (field || getSelection()?.toString())) setRequest({ field, x, y, timeStamp })
    }
    document.addEventListener('contextmenu', open)
    return () => document.removeEventListener('contextmenu', open)
  }, [])
  return (
    <Suspense>{request && <TextMenu key={request.timeStamp} {...request} onClose={() => setRequest(null)} />}</Suspense>
  )
}
