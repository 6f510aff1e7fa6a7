/** Password of both certificates. The spaces at its ends must not be trimmed. */
export const password = ' clave ';

/** Self-signed certificate for electronic invoices, as a PKCS #12 file, valid until 2125. */
export const certificate = Buffer.from(
  `MIIEDAIBAzCCA8IGCSqGSIb3DQEHAaCCA7MEggOvMIIDqzCCAmIGCSqGSIb3DQEHBqCCAlMwggJPAgEAMIICSAYJKoZIhvcNAQcB
  MFcGCSqGSIb3DQEFDTBKMCkGCSqGSIb3DQEFDDAcBAj22uRXiB1IXgICCAAwDAYIKoZIhvcNAgkFADAdBglghkgBZQMEASoEEBKU
  XaTr8bgX2Oncs/vQhXiAggHgAPT914ABCroDpVjePi9kfr2s04ue1tDSHcpFawTDsXTSXQH5jkG3LpXMDDQqUSUnr0S/37jSTLys
  WCw+GaJeU3xenOB1F39qgKf0ZhTZDx6eLRyrbULyYouVYXjxjjrXIMe3iJU+A9LdHqLY9V3g81svpY8k2dooeEEati0Veiw8c+CU
  QahuNnkgOsQgnC4GV4ubn3b8e4df+QMGskfnsXjObWo4yiTJSd2DrxPV9JaxcnoiD4OuUKayAWvElSbFnO3QoGP8cEthetHKRbUr
  r8HPn/ubHMTeVr166niM27EG8CL0Y0QO65bIefg51Re+bHEvTHCyGV1nQbo5XAsR2cE7/w4ckz+YAq+jwjkjWEyYu3tmW29AUpmU
  PrbtQjXX4vobhpZw+F+AM2yeyYrxmddo5PbobF8a8+oqQF6d8OkVqsSZbE57FLddZMn/EnrACxsCGOmxXVqADSyTlxlMZHSKlqTW
  KoAoQPHflZlkPVxKu6KLlRXb9/K/JVNYJvKfMRqRj/GEt4pU7D3Q49loQ5ilt7DwvxHjlhKSs2LUu+uQec301CSW2wS1EuDkIP0E
  iueBKeHADOweCsIbWxYDo1rrv1wvoIP34d0ffHp1eYGiRlFdVEMRE7DtV1YmRNovMIIBQQYJKoZIhvcNAQcBoIIBMgSCAS4wggEq
  MIIBJgYLKoZIhvcNAQwKAQKgge8wgewwVwYJKoZIhvcNAQUNMEowKQYJKoZIhvcNAQUMMBwECJFEJhkammgXAgIIADAMBggqhkiG
  9w0CCQUAMB0GCWCGSAFlAwQBKgQQgSVrqeEORI7p8s7cQKJvrwSBkMonKfp/umo98iYUoW+BSKIo+cwZ32LELL5it7sLNWnPFfn+
  G/VMIJupK81WgvoDVod5FtEXnkuI9VArrUGHTrpOTABs99TLuP6hj50fVzKn/+p1dUjWadcVkfkUvcpWNUhoY2hk6wEKfPxsLIx7
  I0qV8emPC2J9S/NDFMkjQJWSmeP5sSFdp2XT5z64Xx835jElMCMGCSqGSIb3DQEJFTEWBBTBpl9eDHiyrVniLklyWObHQN62bDBB
  MDEwDQYJYIZIAWUDBAIBBQAEIADvPn0+zMuQC05gZYeWFBO/q2QHlaiiha8HXdU/LfrvBAjrehYCe0oihwICCAA=`,
  'base64',
);

/** Certificate with the same password, encrypted with the legacy ciphers of older programs. */
export const olderCertificate = Buffer.from(
  `MIIDcgIBAzCCAzgGCSqGSIb3DQEHAaCCAykEggMlMIIDITCCAhcGCSqGSIb3DQEHBqCCAggwggIEAgEAMIIB/QYJKoZIhvcNAQcBMBwG
  CiqGSIb3DQEMAQYwDgQIum57DBvHxTQCAggAgIIB0D/BEYTElwy1KDwTnbVopM0hGSIuWi87PuTjIBjQGbcfSrKAqw4bqWVidgRV66dB
  VBzYF84NvdEpkbgQ/3Uenaf225ZfuBa58FubaqILM1MOhsDDhLkM9oe/RRipzlIs5AjB6GFP8VgOnEZrQp8yQjDTfeE6lzgVXaKVVpNd
  bcaNcrPQPP+n5at11KEN1OyTBhxPiLNAmgpJLZJeRnyYjmu2PqYH89zDjC42X1VZDLg8tREidwq6z+iqJeLnS/zCObVKli9BxN2JViPU
  o1WVlC7zj3LTNGeS/ExIum/hs180Pmm5iibwPTJAyUPQBUwp8L9ThsRFXryqC/G3yMwJKBFQeGYXuxPwTtpjqlQ0Au3ufFw7i9MfxObW
  45YkLntUuRWqMmsjnTESCRqDpI2KpxW00ZnCCSI0IH2VJEkvPivT36XuELBaHPFUqIDXiPZD5gMGAyorluv3GaOF9oWcnBp8ouJkNJyk
  RNXGM2WUkh3g2jUkwPFo4Tct94uRxBKxXw2jewdbz/rTDP4iBb6Hsm9Ixroy5A3NXUfItQjMOOiNkxx76pSeb5PTxksuPTwraw4RnkDF
  bGgzxP1f7eSpgueCG5ZYRUB627uSA7VL9gISMIIBAgYJKoZIhvcNAQcBoIH0BIHxMIHuMIHrBgsqhkiG9w0BDAoBAqCBtDCBsTAcBgoq
  hkiG9w0BDAEDMA4ECMW/mFQbqF8MAgIIAASBkC6HSZ10cbiSBopv3oGXMIe9PlsjBtR5WtHZ44cd1+Zy1PHXs3uRC2pS7uXJGq6sjSOH
  g0Bif4EXPRgEmws17tib88ZrPER6THZ4IOrSv/A2tYTQXQiYrwzBAnD0uMkHcC9h+S22h13rVOI91s2Qro5gFdlXPVh3KrDrrxWnbIkk
  cA6V33wtnjKnLcFDNOTjwDElMCMGCSqGSIb3DQEJFTEWBBQ53g+GngFeZAxU8SVVGB3VbTBaejAxMCEwCQYFKw4DAhoFAAQUv/3VgL2T
  UteDzJ1DdBmNC8eQqYUECPwscgaoOX3ZAgIIAA==`,
  'base64',
);

/** The first certificate with two billion key derivation rounds in place of 2048: opening it would take minutes. */
export function aSlowCertificate() {
  const rounds = Buffer.from('02047fffffff', 'hex');
  const file = Buffer.concat([certificate.subarray(0, -4), rounds]);
  // The new number is two bytes longer: corrects the length fields of the file and of its last part.
  file.writeUInt16BE(file.readUInt16BE(2) + 2, 2);
  const lastPart = certificate.length - 67;
  file.writeUInt8(file.readUInt8(lastPart + 1) + 2, lastPart + 1);
  return file;
}
