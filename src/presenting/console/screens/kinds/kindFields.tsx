import type { ComponentProps } from 'react'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'
import { Hint } from '../../../../ui/fields/fieldLayout.tsx'
import { InspectorCheckbox } from '../../../../ui/fields/InspectorCheckbox.tsx'
import { findDestination, ovcUpdateDestination } from '../../outputs/destinations.ts'

export interface KindProps {
  destination: OutputDestination
}

/** An output's options, and how they are changed. One that becomes undefined is removed. */
export const fieldsOf = <Options extends object>({ id, opts }: OutputDestination) => ({
  opts: opts as Options,
  change(this: void, patch: Partial<Options>): void {
    const merged = Object.entries({ ...findDestination(id)?.opts, ...patch })
    ovcUpdateDestination(id, { opts: Object.fromEntries(merged.filter(([, value]) => value !== undefined)) })
  },
})

export const NotedSwitch = ({ note, ...field }: ComponentProps<typeof InspectorCheckbox> & { note: string }) => (
  <div>
    <InspectorCheckbox {...field} />
    <Hint>{note}</Hint>
  </div>
)
