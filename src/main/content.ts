import { join } from 'node:path'

/** What ships beside the code, such as Luau and long texts. The built application lies as deep as its sources. */
export const CONTENT_FOLDER = join(import.meta.dirname, '../../content')
