import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEffect } from 'react'
import { resolveColorRef, type ResolvableSwatch } from '../../fills/resolveValue.ts'
import { themeRoleLabel, themeRoleOfSwatch } from '../../fills/roleLabels.ts'
import { createSwatch, holdsLiteral } from '../../fills/swatches.ts'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import { refreshSubscribedBrands } from '../../hooks/projectFolder/refreshSubscribedBrands.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { FieldButton } from '../fields/FieldButton.tsx'
import { Caption } from '../fields/fieldLayout.tsx'
import { squareLook } from './ColorSquare.tsx'
import { useFillSwatchContext } from './useBoundColor.ts'

interface Offer {
  name: string
  reference: SwatchRef
}
interface Props {
  currentColor: string
  onPick: (color: string, reference: SwatchRef) => void
}

const isColor = ({ kind, value }: ResolvableSwatch) => kind === 'color' && typeof value === 'string'

function useOffers(): { key: string; title: string; offers: Offer[] }[] {
  const { themeSwatches, activeThemeId } = useFillSwatchContext()
  const swatches = useEditorStore((state) => state.swatches)
  const brands = useEditorStore((state) => state.brandSnapshots)
  const roles = Object.values(themeSwatches?.[activeThemeId ?? ''] ?? {})
    .filter(isColor)
    .flatMap((swatch) => themeRoleOfSwatch(swatch) ?? [])
  const lent = brands.map(({ brandId, brandMeta, swatches: own }) => ({
    key: brandId,
    title: brandMeta?.name ?? 'Brand',
    offers: Object.values(own)
      .filter(isColor)
      .map(({ id, name }): Offer => ({ name, reference: { swatchId: id, source: 'brand', brandId } })),
  }))
  const ofTheme = [...new Set(roles)].map((themeRole) => ({
    name: themeRoleLabel(themeRole),
    reference: { themeRole },
  }))
  const ofProject = Object.values(swatches)
    .filter((swatch) => isColor(swatch) && !swatch.ephemeral)
    .map(({ id, name }): Offer => ({ name, reference: { swatchId: id, source: 'project' } }))
  return [
    ...[{ key: 'theme', title: 'Theme', offers: ofTheme }, ...lent].filter(({ offers }) => offers.length),
    { key: 'project', title: 'Project', offers: ofProject },
  ]
}

function keepAsSwatch(color: string): SwatchRef {
  const { swatches } = useEditorStore.getState()
  const held = Object.values(swatches).find((swatch) => !swatch.ephemeral && holdsLiteral(swatch, 'color', color))
  const swatch =
    held ?? createSwatch({ kind: 'color', name: color, value: color }, { editable: true, replaceable: true }, swatches)
  if (!held) useEditorStore.getState().addSwatch({ ...swatch, pinned: true })
  return { swatchId: swatch.id, source: 'project' }
}

/** The named colours of the theme, the brands and the project. What takes one follows it from then on. */
export function SwatchPalette({ currentColor, onPick }: Props) {
  const context = useFillSwatchContext()
  useEffect(() => {
    refreshSubscribedBrands().catch((error: unknown) =>
      console.warn('[SwatchPalette] Brands were not read anew:', error),
    )
  }, [])
  const tileOf = ({ name, reference }: Offer) => {
    const color = resolveColorRef(reference, '#000000', context)
    const isCurrent = color.toLowerCase() === currentColor.toLowerCase()
    return (
      <ButtonBase
        key={JSON.stringify(reference)}
        aria-label={`Swatch ${name}`}
        title={name}
        onClick={() => onPick(color, reference)}
        sx={{ ...squareLook, width: 22, height: 22, ...(isCurrent && { boxShadow: '0 0 0 2px var(--accent-main)' }) }}
        style={{ background: color }}
      />
    )
  }
  return useOffers().map(({ key, title, offers }) => (
    <Box key={key} role="group" aria-label={`${title} colors`}>
      <Caption>{title}</Caption>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5, mt: 0.5 }}>
        {offers.map(tileOf)}
        {key === 'project' && (
          <FieldButton
            name="Save this color as a swatch"
            onClick={() => onPick(currentColor, keepAsSwatch(currentColor))}
          >
            <Add />
          </FieldButton>
        )}
      </Box>
    </Box>
  ))
}
