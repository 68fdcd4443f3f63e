import { maxOverlapMs } from '../../motion/editing/transitions.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Caption, Hint } from '../../ui/fields/fieldLayout.tsx'
import { readNumber } from '../../ui/fields/numbers.ts'

export interface OverlapFieldProps {
  /** Absent: the old text leaves with its slide. */
  valueMs: number | undefined
  onChange: (valueMs: number | undefined) => void
  writes?: string | undefined
  hint?: string | undefined
}

/** When the new text starts while the old one is still leaving. */
export function OverlapField({ valueMs, onChange, writes, hint }: OverlapFieldProps) {
  const type = (text: string) => {
    const seconds = readNumber(text)
    if (!text.trim()) onChange(undefined)
    else if (seconds !== null) onChange(Math.round(Math.min(maxOverlapMs, Math.max(0, seconds * 1000))))
  }
  return (
    <>
      <Caption>Next text</Caption>
      <CommitTextField
        label="New text starts after"
        placeholder="off"
        helperText="0 = together with the old text leaving"
        endAdornment="s"
        isRightAligned
        value={valueMs === undefined ? '' : String(valueMs / 1000)}
        onChange={type}
      />
      {writes && <Hint>{`Saved on ${writes}`}</Hint>}
      {hint && <Hint isWarning>{hint}</Hint>}
    </>
  )
}
