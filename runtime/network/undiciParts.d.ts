// The package has no types for the separate parts that `undici.ts` loads.

declare module 'undici/lib/api/index.js' {
  // A bare `object` is enough, because `undici.ts` only copies the methods onto the prototype.
  // Their signatures come from the `Dispatcher` type.
  const methods: object
  export default methods
}

declare module 'undici/lib/core/connect.js' {
  export { buildConnector as default } from 'undici'
}

declare module 'undici/lib/core/errors.js' {
  export { errors as default } from 'undici'
}

declare module 'undici/lib/dispatcher/client.js' {
  export { Client as default } from 'undici'
}

declare module 'undici/lib/dispatcher/dispatcher.js' {
  export { Dispatcher as default } from 'undici'
}

declare module 'undici/lib/dispatcher/pool.js' {
  export { Pool as default } from 'undici'
}

declare module 'undici/lib/interceptor/redirect.js' {
  import { interceptors } from 'undici'
  // Needs an import first, unlike the other modules, because `redirect` is a member of
  // `interceptors`.
  export default interceptors.redirect
}
