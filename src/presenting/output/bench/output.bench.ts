import { printPageFigures } from '../../../../tests/bench/pageFigures.ts'

await printPageFigures('src/presenting/output/bench/outputPage.ts', 'measureOutput')
