import type { ComponentProps } from 'react'
import { SegmentedControl } from './SegmentedControl.tsx'

/** The `SegmentedControl` of dialogs: larger, and pressing the current one again changes nothing. */
export const Choice = <Value extends string | number>(props: ComponentProps<typeof SegmentedControl<Value>>) => (
  <SegmentedControl size="medium" {...props} onChange={(next) => next !== props.value && props.onChange(next)} />
)
