import Box from '@mui/material/Box'
import { useState } from 'react'
import { stackLook } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { BrandsTab } from './brands/BrandsTab.tsx'
import { SwatchesTab } from './SwatchesTab.tsx'
import { StyleSearchField } from './swatchLists.tsx'

const tabs = segmentsOf({ swatches: 'Swatches', brands: 'Brands' })

/** The colours, fonts, pictures and styles of the project, and those of the brands that it subscribes to. */
export function AssetsPanel() {
  const [tab, setTab] = useState<'swatches' | 'brands'>('swatches')
  const [search, setSearch] = useState('')
  return (
    <Box sx={{ ...stackLook, gap: 1.25, p: 1.5 }}>
      <SegmentedControl label="Assets" size="medium" value={tab} options={tabs} onChange={setTab} />
      <StyleSearchField value={search} onChange={setSearch} placeholder="Search assets" />
      {tab === 'swatches' ? <SwatchesTab search={search} /> : <BrandsTab search={search} />}
    </Box>
  )
}
