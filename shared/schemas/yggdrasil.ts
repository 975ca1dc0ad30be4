import { boolean, file, list, record, text } from './parts.ts'

const meta = record(
  {
    serverName: text(''),
    implementationName: text(''),
    implementationVersion: text(''),
    links: record({ homepage: text(''), register: text('') }, {}, {}),
    'feature.non_email_login': boolean(false),
  },
  { 'feature.openid_configuration_url': text() },
  {},
)

const openIdConfiguration = {
  issuer: text(),
  jwks_uri: text(),
  token_endpoint: text(),
  userinfo_endpoint: text(),
  subject_types_supported: list(text()),
  id_token_signing_alg_values_supported: list(text()),
  scopes_supported: list(text()),
}

const server = record(
  { url: text() },
  {
    profile: text(),
    texture: text(),
    auth: text(),
    authlibInjector: record({ meta, skinDomains: list(text(), []), signaturePublickey: text('') }),
    ocidConfig: {
      anyOf: [record({ ...openIdConfiguration, device_authorization_endpoint: text() }), record({ ...openIdConfiguration, authorization_endpoint: text() })],
    },
    favicon: text(),
  },
)

/** `yggdrasil.json`: the authentication servers that the user added. */
export const YggdrasilSchema = file({ yggdrasilServices: list(server, []) })
