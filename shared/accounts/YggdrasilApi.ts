/** Description that an authentication server serves at its base URL. */
export interface AuthlibInjectorApiProfile {
  meta: {
    serverName: string
    implementationName: string
    implementationVersion: string
    links: { homepage: string; register: string }
    'feature.non_email_login': boolean
    'feature.openid_configuration_url'?: string
    [key: string]: unknown
  }
  /** Domains from which the game may load skins. */
  skinDomains: string[]
  signaturePublickey: string
}

/** Fields of an OpenID provider's discovery document that the sign-in needs. */
export interface OpenIdConfiguration {
  issuer: string
  jwks_uri: string
  token_endpoint: string
  userinfo_endpoint: string
  subject_types_supported: string[]
  id_token_signing_alg_values_supported: string[]
  scopes_supported: string[]
  /** URL for a sign-in with a code on another device. A provider has this endpoint, `authorization_endpoint` or both. */
  device_authorization_endpoint?: string
  authorization_endpoint?: string
}

/** An authentication server that the user added. */
export interface YggdrasilApi {
  url: string
  authlibInjector?: AuthlibInjectorApiProfile
  ocidConfig?: OpenIdConfiguration
  favicon?: string
  /** No code reads `profile`, `texture` and `auth` any more. They are kept in files that have them. */
  profile?: string
  texture?: string
  auth?: string
}
