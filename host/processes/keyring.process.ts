import { findSealingKey } from '../shell/secretStore.ts'

process.send!(findSealingKey(), () => process.exit())
