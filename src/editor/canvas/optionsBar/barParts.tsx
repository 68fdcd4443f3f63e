import Box from '@mui/material/Box'
import Button, { type ButtonProps } from '@mui/material/Button'
import type { ComponentType } from 'react'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { NumberField, type NumberFieldProps } from '../../../ui/fields/NumberField.tsx'

/**
 * What the bar above the canvas offers beside Quick Add. An area joins by a file `name.options.tsx` in the editor's
 * folder whose default export is this. They take turns: of those that are for the moment, the lowest `order` shows.
 */
export interface ToolOptions {
  order: number
  isFor: (state: EditorState) => boolean
  Options: ComponentType
}

export const BarButton = (props: Omit<ButtonProps, 'sx'>) => (
  <Button
    size="small"
    color="inherit"
    {...props}
    sx={{ minWidth: 0, height: 28, px: 1, fontSize: 'var(--font-size-sm)', whiteSpace: 'nowrap' }}
  />
)

export const CompactNumberField = ({ widthPx = 116, ...field }: NumberFieldProps & { widthPx?: number }) => (
  <Box sx={{ width: widthPx }}>
    <NumberField {...field} />
  </Box>
)
