// XML, CSV and sealed secrets.

import { generateKeyPairSync } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SecretKeeper } from './node/secretKeeper'
import { Papaparse } from './papaparse'
import { Xml } from './xml'

test('XML becomes a record with lists of children, and attributes become XML', async () => {
  const text =
    '<root>\n  <stringlist><id>1</id> <translation>perch&#233; &amp; </translation></stringlist>\n <x y="2"/></root>'
  // Whitespace between elements is dropped, but a leaf keeps its own: "perché & " still ends in
  // its space. Children come as lists even when there is one, and attributes sit under `$`.
  expect(await Xml.parse(text)).toEqual({
    root: { stringlist: [{ id: ['1'], translation: ['perché & '] }], x: [{ $: { y: '2' } }] },
  })
  // Null and undefined attributes are left out, an undefined list entry makes no element, and the
  // bigint 5n is written as its digits.
  expect(
    await Xml.stringify(
      { do: { $: { A: 'true', B: '<"x', C: null, D: undefined }, row: [undefined, 5n] } },
      { headless: true },
    ),
  ).toBe('<do A="true" B="&lt;&quot;x"><row>5</row></do>')
  await expect(Xml.parse('<root><a></root>')).rejects.toThrow('line 1')
})

test('CSV keeps what its signs could break', async () => {
  const data = [['a;b', 'say "x"', null]]
  const text = await Papaparse.unparse({ fields: ['A', 'B', 'C'], data }, { quotes: true, delimiter: ';' })
  // Inner quotes are doubled. The null becomes an empty field without quotes, so the row ends
  // right after its last ";".
  expect(text).toBe('"A";"B";"C"\r\n"a;b";"say ""x""";')
  // The way back is not exact: the null returns as an empty text, and the row of names comes as an
  // ordinary first row.
  expect((await Papaparse.parseString(text)).data).toEqual([
    ['A', 'B', 'C'],
    ['a;b', 'say "x"', ''],
  ])
})

test('only the holder of the key opens a sealed secret', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'keys-'))
  try {
    // Both pairs are made alike, so that opening with the second private key can fail only because
    // the key is another one.
    const [ours, others] = [1, 2].map(() => generateKeyPairSync('rsa', { modulusLength: 3072 })) as [
      Pair,
      Pair,
    ]
    const paths = { open: join(folder, 'open'), own: join(folder, 'own'), other: join(folder, 'other') }
    await writeFile(paths.open, ours.publicKey.export({ type: 'spki', format: 'pem' }))
    await writeFile(paths.own, ours.privateKey.export({ type: 'pkcs8', format: 'pem' }))
    await writeFile(paths.other, others.privateKey.export({ type: 'pkcs8', format: 'pem' }))
    const sealed = await SecretKeeper.encryptSecret(paths.open, 'perché no?')
    expect(await SecretKeeper.decryptSecret(paths.own, sealed)).toBe('perché no?')
    await expect(SecretKeeper.decryptSecret(paths.other, sealed)).rejects.toThrow()
  } finally {
    await rm(folder, { recursive: true })
  }
  // What `openssl enc -aes-256-cbc -md md5 -nosalt -pass pass:secret` writes.
  expect(SecretKeeper.encryptAES('secret', 'hello')).toBe('f824105d6cadf7776b130cd80fdfeabf')
})

/**
 * Types `export` as returning text, which holds for the PEM format that the test asks for.
 */
type Pair = ReturnType<typeof generateKeyPairSync> & {
  publicKey: { export(options: object): string }
  privateKey: { export(options: object): string }
}
