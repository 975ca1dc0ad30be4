/** What an authentication server says of itself at its base address. */
export interface AuthlibInjectorApiProfile {
  meta: {
    serverName: string
    implementationName: string
    implementationVersion: string
    links: { homepage: string; register: string }
    /** Whether players sign in with names that are no e-mail addresses. */
    'feature.non_email_login': boolean
    'feature.openid_configuration_url'?: string
    [key: string]: unknown
  }
  /** The domains from which the server's skins may be loaded. */
  skinDomains: string[]
  signaturePublickey: string
}

/** The part of an OpenID provider's discovery document that a sign-in needs. */
export interface OpenIdConfiguration {
  issuer: string
  jwks_uri: string
  token_endpoint: string
  userinfo_endpoint: string
  subject_types_supported: string[]
  id_token_signing_alg_values_supported: string[]
  scopes_supported: string[]
  /** At least one of these two is there. */
  device_authorization_endpoint?: string
  authorization_endpoint?: string
}

/** An authentication server that the player added. */
export interface YggdrasilApi {
  url: string
  authlibInjector?: AuthlibInjectorApiProfile
  ocidConfig?: OpenIdConfiguration
  favicon?: string
  /** Nothing reads these three; files that have them keep them. */
  profile?: string
  texture?: string
  auth?: string
}
