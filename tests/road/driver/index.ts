export { emptyFolder } from './files.ts'
export { between, black, changing, inkOnlyIn, litAgainst, type Box, type Picture } from './picture.ts'
export { start, type Program } from './program.ts'
export { sleep, within } from './within.ts'
