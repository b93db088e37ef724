// Checks every import against the layers in rules.mjs, and that each offer made there is taken up. Circles of imports
// are the linter's part.
import { readdirSync, readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { importsIn, objection, offerUsed } from './objection.mjs'
import { offered } from './rules.mjs'

const files = ['client', 'service', 'contract']
  .flatMap((root) =>
    readdirSync(root, { recursive: true, encoding: 'utf8' }).map(
      (path) => `${root}/${path.replaceAll('\\', '/')}`,
    ),
  )
  .filter((file) => /\.(ts|js|mjs|vue|css)$/.test(file) && !file.startsWith('client/public/'))

const unused = new Set(offered)
for (const file of files) {
  for (const path of importsIn(readFileSync(file, 'utf8'))) {
    const target = posix.join(posix.dirname(file), path)
    unused.delete(offerUsed(file, target) ?? '')
    const reason = objection(file, target)
    if (!reason) continue
    console.error(`${file} imports ${target}: ${reason} See tools/layers/rules.mjs.`)
    process.exitCode = 1
  }
}

for (const offer of unused) {
  console.error(`No other subsystem imports client/${offer}: take it off the list in tools/layers/rules.mjs.`)
  process.exitCode = 1
}
