import Close from '@mui/icons-material/Close'
import VisibilityOffOutlined from '@mui/icons-material/VisibilityOffOutlined'
import VisibilityOutlined from '@mui/icons-material/VisibilityOutlined'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import type { ReactNode } from 'react'
import { generateUuid } from '../../model/ids.ts'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { RowGrip } from '../../ui/fields/RowGrip.tsx'
import type { RowDrag } from '../../ui/fields/useListDrag.ts'
import {
  addFooterLink,
  menuGroupOf,
  moveFooterLink,
  moveMenuItem,
  removeFooterLink,
  updateFooterLink,
  updateMenuItem,
} from '../curation/curationEdits.ts'
import { isMenuLink } from '../curation/readCuration.ts'
import { knownMenuItem, type FooterLink, type MenuGroup, type SiteCuration } from '../curation/records.ts'
import { edit } from '../curation/useWebsiteStore.ts'
import { column, Heading, line, Note, scrolling, SiteIcon, useListReorder, type Loaded } from './paneParts.tsx'

const linkHelp = (href: string) =>
  !isMenuLink(href)
    ? 'Use a path such as /about/ or an https address.'
    : href.startsWith('/')
      ? 'A page of this site'
      : 'Another site'

interface LinkProps {
  link: FooterLink & { hidden?: true }
  icon?: string | undefined
  drag: RowDrag
  onChange: (changes: Partial<FooterLink>) => void
  /** Its button. */
  children: ReactNode
}
const LinkFields = ({ link: { label, href, hidden }, icon, drag, onChange, children }: LinkProps) => (
  <Box
    {...drag.marks}
    role="group"
    aria-label={label}
    sx={{
      display: 'grid',
      gridTemplateColumns: 'auto minmax(0, 2fr) minmax(0, 3fr) auto',
      alignItems: 'start',
      gap: 1,
      opacity: hidden ? 0.5 : 1,
    }}
  >
    <Box sx={{ ...line, height: 28 }}>
      <RowGrip drag={drag} name={label} />
      {icon && <SiteIcon name={icon} />}
    </Box>
    <CommitTextField
      label={`Label of ${label}`}
      showsLabel={false}
      value={label}
      onChange={(text) => onChange({ label: text.trim() || label })}
    />
    <CommitTextField
      label={`Link of ${label}`}
      showsLabel={false}
      value={href}
      helperText={linkHelp(href)}
      onChange={(text) => onChange({ href: text.trim() })}
    />
    {children}
  </Box>
)

function MenuGroupEditor({ draft, group }: { draft: SiteCuration; group: MenuGroup }) {
  const items = menuGroupOf(draft, group)
  const dragOf = useListReorder(
    items.map(({ id }) => id),
    (from, to) => edit((curation) => moveMenuItem(curation, group, from, to)),
  )
  return items.map((item) => {
    const { id, label, hidden } = item
    const Eye = hidden ? VisibilityOffOutlined : VisibilityOutlined
    return (
      <LinkFields
        key={id}
        link={item}
        icon={knownMenuItem(id)?.icon}
        drag={dragOf(id)}
        onChange={(changes) => edit((curation) => updateMenuItem(curation, id, changes))}
      >
        <IconButton
          size="small"
          aria-label={`${hidden ? 'Show' : 'Hide'} ${label}`}
          aria-pressed={hidden === true}
          onClick={() => edit((curation) => updateMenuItem(curation, id, { hidden: !hidden || undefined }))}
        >
          <Eye sx={{ fontSize: 18 }} />
        </IconButton>
      </LinkFields>
    )
  })
}

/** Footer links have no ids, and a dragged one must be known again at its new place. */
const linkIds = new WeakMap<FooterLink, string>()
const idOf = (link: FooterLink) => linkIds.get(link) ?? linkIds.set(link, generateUuid()).get(link)!

function FooterEditor({ links }: { links: readonly FooterLink[] }) {
  const dragOf = useListReorder(links.map(idOf), (from, to) => edit((curation) => moveFooterLink(curation, from, to)))
  if (!links.length) return <Note>No footer links. Add one with + Link.</Note>
  return links.map((link, index) => (
    <LinkFields
      key={index}
      link={link}
      drag={dragOf(idOf(link))}
      onChange={(changes) => edit((curation) => updateFooterLink(curation, index, changes))}
    >
      <IconButton
        size="small"
        aria-label={`Remove link ${link.label}`}
        onClick={() => edit((curation) => removeFooterLink(curation, index))}
      >
        <Close sx={{ fontSize: 18 }} />
      </IconButton>
    </LinkFields>
  ))
}

export const MenuFooterPane = ({ draft }: Loaded) => (
  <Box sx={scrolling}>
    <Box sx={{ ...column, maxWidth: 640 }}>
      <Heading>Menu</Heading>
      <MenuGroupEditor draft={draft} group="top" />
      <Note>Sections appear here, in the order set under Sections.</Note>
      <MenuGroupEditor draft={draft} group="bottom" />
      <Heading adds="Link" onAdd={() => edit(addFooterLink)}>
        Footer
      </Heading>
      <FooterEditor links={draft.nav.footer} />
    </Box>
  </Box>
)
