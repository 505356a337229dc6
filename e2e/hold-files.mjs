// Loaded into the application before its own code. A file beside which a file "<name>.held" lies is refused, as Windows
// does while another program has it open.
import { existsSync } from 'node:fs'
import fsPromises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'

for (const name of ['readFile', 'copyFile', 'rename']) {
  const operation = fsPromises[name]
  fsPromises[name] = async (...args) => {
    const held = args.find((arg) => typeof arg === 'string' && existsSync(`${arg}.held`))
    if (held) throw Object.assign(new Error(`EBUSY: ${held} is locked`), { code: 'EBUSY' })
    return operation(...args)
  }
}
syncBuiltinESMExports()
