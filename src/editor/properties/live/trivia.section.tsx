import { lazy } from 'react'
import { isInteractiveQuestionGroup } from '../../../layers/questionGroups.ts'
import type { PropertySection } from '../section.ts'

export default {
  key: 'trivia',
  title: 'Trivia',
  order: 4,
  isOpenAtFirst: true,
  isFor: (layer) => isInteractiveQuestionGroup(layer) || layer.group?.['componentRole'] === 'trivia-question',
  Section: lazy(() => import('./TriviaSection.tsx')),
} satisfies PropertySection
