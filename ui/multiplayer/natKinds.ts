/** How routers treat connections from outside, from the easiest to the hardest. */
export const NAT_KINDS: { value: string; mark: string; color?: string; text: string }[] = [
  { value: 'Open Internet', mark: '🌐', color: 'success', text: 'natType.openInternet' },
  { value: 'Full Cone', mark: '🍦', color: 'success', text: 'natType.fullCone' },
  { value: 'Restrict NAT', mark: '⭕🍦', color: 'warning', text: 'natType.restrictNat' },
  { value: 'Restrict Port NAT', mark: '🛑🍦', color: 'warning', text: 'natType.restrictPortNat' },
  { value: 'Symmetric UDP Firewall', mark: '🧱', color: 'error', text: 'natType.symmetricUDPFirewall' },
  { value: 'Symmetric NAT', mark: '↔️', color: 'error', text: 'natType.symmetricNat' },
  { value: 'Blocked', mark: '⛔', color: 'error', text: 'natType.blocked' },
  { value: 'Unknown', mark: '❓', text: 'natType.unknown' },
]
