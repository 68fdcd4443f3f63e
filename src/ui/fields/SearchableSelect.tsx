import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useState, type ReactNode } from 'react'
import { fieldLook, labelLook } from './fieldLook.ts'
import { rankSearchEntries } from './rankSearchEntries.ts'
import { SearchMenu, type MenuRow } from './SearchMenu.tsx'

interface MenuFieldProps {
  label?: string | undefined
  name: string
  disabled?: boolean
  menu: (anchor: HTMLElement, close: () => void) => ReactNode
  children: ReactNode
}

/** Looks like a list of the panel, and opens a menu of its owner's making. */
export function MenuField({ label, name, disabled = false, menu, children }: MenuFieldProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <ButtonBase
        aria-label={name}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        disabled={disabled}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ ...fieldLook, pr: 0.25, '&:disabled': { opacity: 0.5 } }}
      >
        {label && <Box sx={labelLook}>{label}</Box>}
        <Box
          sx={{
            flex: 1,
            overflow: 'hidden',
            textOverflow: 'ellipsis',
            whiteSpace: 'nowrap',
            textAlign: label ? 'right' : 'left',
          }}
        >
          {children}
        </Box>
        <ExpandMore sx={{ ml: -0.5, fontSize: 16 }} />
      </ButtonBase>
      {anchor && menu(anchor, () => setAnchor(null))}
    </>
  )
}

export interface SearchableOption {
  value: string
  label: string
  group?: string | undefined
  hint?: string | undefined
}
interface Props {
  value: string
  options: readonly SearchableOption[]
  onChange: (value: string) => void
  /** The order of its keys is that of the groups. */
  groupLabels?: Readonly<Record<string, string>>
  filter?: (options: readonly SearchableOption[], query: string) => SearchableOption[]
  renderValue?: (value: string) => ReactNode
  label?: string
  placeholder?: string
  ariaLabel?: string
}

/** One of a long list. */
export function SearchableSelect(props: Props) {
  const { value, options, onChange, groupLabels = {}, filter = rankSearchEntries, renderValue, label } = props
  const { placeholder = 'Search…', ariaLabel = label ?? placeholder } = props
  const rowOf = (option: SearchableOption): MenuRow => ({
    key: option.value,
    label: option.label,
    hint: option.hint,
    isChosen: option.value === value,
    choose: () => onChange(option.value),
  })
  const search = (query: string) => {
    const shown = filter(options, query)
    const keyOf = ({ group = '' }: SearchableOption) => (Object.hasOwn(groupLabels, group) ? group : null)
    const groups = [...Object.keys(groupLabels), null].map((key) => ({
      header: key === null ? undefined : groupLabels[key],
      rows: shown.filter((option) => keyOf(option) === key).map(rowOf),
    }))
    return { groups, first: shown[0] && rowOf(shown[0]) }
  }
  const menu = (anchor: HTMLElement, onClose: () => void) => (
    <SearchMenu
      {...{ anchor, onClose, search, placeholder }}
      name={ariaLabel}
      nothingFound={() => 'No matching sources'}
    />
  )
  return (
    <MenuField label={label} name={ariaLabel} menu={menu}>
      {renderValue?.(value) ?? options.find((option) => option.value === value)?.label ?? value}
    </MenuField>
  )
}
