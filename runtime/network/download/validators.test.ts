import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { ChecksumValidator, JsonValidator, resolveValidator, ZipValidator } from './validators.ts'

const file = join(createTestFolder(), 'file')
writeFileSync(file, '{"a":1}')
const hash = 'bb6cb5c68df4652941caf652a366f2d8'

test.each([
  ['a digest', resolveValidator({ algorithm: 'md5', hash }), undefined],
  ['a digest in capitals', new ChecksumValidator({ algorithm: 'md5', hash: hash.toUpperCase() }), undefined],
  ['another digest', new ChecksumValidator({ algorithm: 'md5', hash: '00' }), { name: 'ChecksumNotMatchError', expect: '00', actual: hash }],
  ['JSON', new JsonValidator(), undefined],
  ['a zip archive', new ZipValidator(), { name: 'InvalidZipError', message: 'Invalid zip file' }],
])('a JSON file that should be %s', async (_name, validator, error) => {
  const check = validator!.validate(file)
  await (error ? expect(check).rejects.toMatchObject(error) : check)
})

test('a missing file has no digest, and the message tells where it should have come from', async () => {
  const check = new ChecksumValidator({ algorithm: 'sha1', hash }).validate('/missing', 'http://files.test')
  const message = `File /missing (http://files.test) sha1 checksum not match. Expect: ${hash}. Actual: .`
  await expect(check).rejects.toMatchObject({ message, actual: '' })
})
