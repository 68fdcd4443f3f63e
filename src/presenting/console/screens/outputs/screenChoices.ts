import { editTheme } from '../../../../projects/files/openProject.ts'
import { openOutputsPanel } from '../../../../ui/requests/panelRequests.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import type { Theme } from '../../../../services/themes/themeRecords.ts'
import type { CanvasIntent } from '../../../../model/canvasFormats.ts'
import { isRealRenderer, type RendererRow } from '../../health/rendererRows.ts'
import { formatThemeKey } from '../../outputs/destinationFormat.ts'
import { screenIntentLabel, screenIntents } from '../../outputs/outputWords.ts'
import {
  ovcSetDestinationScreenTheme,
  ovcSetRenderSourceIntent,
  ovcSetRenderSourceStageTheme,
} from '../../outputs/routing.ts'
import { canStart } from '../../outputs/senders.ts'
import type { Choice, Entry } from '../controls.tsx'

const { getState } = useEditorStore

export const useThemeName = (themeId: string | null): string | null =>
  useEditorStore((state) => themeId && (state.themes.find(({ id }) => id === themeId)?.name ?? 'Theme missing'))

export function themeEntries(
  selected: string | null,
  noneLabel: string,
  pick: (themeId: string | null) => unknown,
  isOffered: (theme: Theme) => boolean = () => true,
): Entry[] {
  const themes = getState().themes.filter((theme) => theme.projectPath && !theme.missing && isOffered(theme))
  return [
    'Theme',
    { label: noneLabel, isOn: !selected, act: () => pick(null) },
    ...themes
      .toSorted((a, b) => a.name.localeCompare(b.name))
      .map(({ id, name }) => ({ label: name, isOn: id === selected, act: () => pick(id) })),
  ]
}

/** The usual purposes, then those of the presentation's other formats. */
export function buildScreenIntentMenuItems({ rendererId, intent: selected, fluid }: RendererRow): Entry[] {
  const own = (getState().ovcActivePresentationFile?.availableFormats ?? []).map(({ intent }) => intent)
  const fixed = (intent: CanvasIntent | null): Choice => ({
    label: screenIntentLabel(intent),
    testId: `screen-intent-${intent ?? 'follow'}`,
    isOn: !fluid && intent === selected,
    act: () => ovcSetRenderSourceIntent(rendererId, intent, { layoutMode: 'fixed' }),
  })
  return [
    'Format',
    ...[...new Set([...screenIntents, ...own])].filter((intent) => intent && intent !== 'print').map(fixed),
    (fluid || canStart('broadcast')) && {
      label: 'Orvane',
      testId: 'screen-intent-orvane',
      isOn: fluid,
      act: () => ovcSetRenderSourceIntent(rendererId, 'presentation', { layoutMode: 'fluid' }),
    },
    fixed(null),
  ]
}

export function screenThemeEntries({
  rendererId,
  screenThemeTargets,
  stageThemeId,
  themeIsOverride,
}: RendererRow): Entry[] {
  if (!screenThemeTargets.length)
    return themeEntries(themeIsOverride ? stageThemeId : null, 'No theme', (to) =>
      ovcSetRenderSourceStageTheme(rendererId, to),
    )
  const screens = screenThemeTargets.map(({ destinationId, label, screenThemeId }) => ({
    label,
    testId: `screen-tile-theme-target-${destinationId}`,
    more: themeEntries(screenThemeId, 'Session’s theme', (to) => ovcSetDestinationScreenTheme(destinationId, to)),
  }))
  return screens.length > 1 ? screens : screens[0]!.more
}

async function openThemeTemplateInDesigner(themeId: string, templateSlideId: string): Promise<void> {
  await editTheme(getState, themeId)
  if (!getState().slides.some(({ id }) => id === templateSlideId)) return
  getState().setEditorMode('design')
  await getState().setActiveSlide(templateSlideId)
}

function resolveThemeTemplateTarget({ formatKey, stageThemeId }: RendererRow) {
  const template = getState().ovcRenderTemplateInfo[formatThemeKey(formatKey, stageThemeId)]
  const theme = getState().getThemeById(template?.themeId ?? null)
  return template && theme ? { template, theme } : null
}

function editTemplateEntry(row: RendererRow): Entry {
  const target = resolveThemeTemplateTarget(row)
  if (!target) return false
  const { template, theme } = target
  return {
    label: `Edit template — ${theme.name} · ${template.templateName}`,
    testId: 'screen-tile-edit-applied-template',
    act: () => openThemeTemplateInDesigner(theme.id, template.templateSlideId),
  }
}

/** The menu of a screen's picture. */
export function screenTileEntries(row: RendererRow): Entry[] {
  const isReal = isRealRenderer(row)
  const hasTargets = row.localThemeTargets + row.screenThemeTargets.length > 0
  const why = row.runtimeFed
    ? 'These screens wear the session’s theme — add an Apple TV screen to give one its own'
    : 'Add a screen, NDI, SDI or virtual camera to this renderer first'
  return [
    row.label,
    { label: 'Format', testId: 'screen-tile-format', isDisabled: !isReal, more: buildScreenIntentMenuItems(row) },
    {
      label: 'Screen theme…',
      testId: 'screen-tile-theme',
      isDisabled: !isReal || !hasTargets,
      note: hasTargets ? undefined : why,
      more: screenThemeEntries(row),
    },
    {
      label: 'Rules…',
      testId: 'screen-tile-rules',
      isDisabled: !isReal,
      act: () => openOutputsPanel({ renderSourceId: row.rendererId }),
    },
    editTemplateEntry(row),
    {
      label: 'Configure screens…',
      testId: 'screen-tile-configure',
      act: () => openOutputsPanel(isReal ? { renderSourceId: row.rendererId } : undefined),
    },
  ]
}
