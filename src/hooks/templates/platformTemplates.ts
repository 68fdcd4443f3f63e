import type { Layer } from '../../layers/layer.ts'
import { createTemplateRectLayer as rect, createTemplateTextLayer as text } from './templateLayers.ts'
import type { LibraryTemplate } from './templateLibraryStore.ts'

const canvasSize = { width: 1920, height: 1080 }
type Content = Pick<LibraryTemplate, 'name' | 'description' | 'suggestedSlideTypes' | 'tags'> & { layers: Layer[] }

const template = (id: string, category: string, content: Content): LibraryTemplate => ({
  ...content,
  id: `platform-${id}`,
  category,
  ownerId: 'platform',
  ownerType: 'platform',
  canvasSize,
  roleSlots: [],
  applicationMode: 'replace',
  version: 1,
  createdAt: 0,
  updatedAt: 0,
})
const middle = { align: 'center', verticalAlign: 'middle' } as const

export const slideTemplates = (): LibraryTemplate[] => [
  template('title', 'Slides', {
    name: 'Title',
    description: 'One large line with a smaller one below it',
    tags: ['opening', 'welcome'],
    suggestedSlideTypes: ['title', 'heading'],
    layers: [
      text('title', 'Title', 'heading', {
        x: 160,
        y: 380,
        width: 1600,
        height: 180,
        content: 'Title',
        fontSize: 140,
        fontWeight: 700,
        ...middle,
      }),
      text('subtitle', 'Subtitle', 'subtitle', {
        x: 160,
        y: 580,
        width: 1600,
        height: 90,
        zIndex: 1,
        content: 'Subtitle',
        fontSize: 56,
        fill: '#CCCCCC',
        ...middle,
      }),
    ],
  }),
  template('scripture', 'Slides', {
    name: 'Scripture',
    description: 'A passage with its reference',
    tags: ['bible', 'verse', 'quote'],
    suggestedSlideTypes: ['scripture', 'quote'],
    layers: [
      text('passage', 'Passage', 'scripture', {
        x: 200,
        y: 200,
        width: 1520,
        height: 560,
        content: 'Passage',
        fontSize: 72,
        ...middle,
      }),
      text('reference', 'Reference', 'information', {
        x: 200,
        y: 800,
        width: 1520,
        height: 70,
        zIndex: 1,
        content: 'Reference',
        fontSize: 44,
        fontWeight: 600,
        fill: '#9CC7FF',
        ...middle,
      }),
    ],
  }),
]

export const broadcastTemplates = (): LibraryTemplate[] => [
  template('lower-third', 'Broadcast', {
    name: 'Lower Third',
    description: 'A name and a role over the lower edge of a video picture',
    tags: ['lower third', 'speaker', 'name'],
    suggestedSlideTypes: ['lower-third'],
    layers: [
      rect('bar', 'Bar', 'background', {
        x: 96,
        y: 820,
        width: 900,
        height: 164,
        fill: '#111827',
        opacity: 0.9,
        cornerRadius: 12,
      }),
      text('name', 'Name', 'heading', {
        x: 136,
        y: 840,
        width: 820,
        height: 70,
        zIndex: 1,
        content: 'Name',
        fontSize: 52,
        fontWeight: 700,
      }),
      text('role', 'Role', 'information', {
        x: 136,
        y: 912,
        width: 820,
        height: 50,
        zIndex: 2,
        content: 'Role',
        fontSize: 32,
        fill: '#CCCCCC',
      }),
    ],
  }),
]
