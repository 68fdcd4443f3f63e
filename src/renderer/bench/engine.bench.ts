import { printPageFigures } from '../../../tests/bench/pageFigures.ts'

await printPageFigures('src/renderer/bench/enginePage.ts', 'measureEngine')
