export const ai = {
  common: {
    back: 'Atrás',
    searchPlaceholder: 'Buscar por producto, SKU o categoría',
    notFound: 'Nada coincide con la búsqueda',
    noDataNote: 'Los análisis leen las ventas pagadas. Vuelve cuando la tienda haya vendido más.',
    switchedOff: 'Los análisis con IA no funcionan en el servidor de un teléfono',
  },
  preparing: {
    message: 'La IA está preparando los datos',
    subtext: 'Esto puede tardar unos segundos',
  },
  demandForecasting: {
    title: 'Pronóstico de Demanda por IA',
    splashSubtext: 'Generando insights de demanda...',
    metrics: {
      productsAnalyzed: 'Productos Analizados',
      stockoutRisk: 'Riesgo de Ruptura',
      overstockRisk: 'Riesgo de Sobrestock',
    },
    headers: {
      product: 'Producto',
      current: 'Actual',
      available: 'Disponible',
      forecastPeriods: '30 / 60 / 90 días',
      confidence: 'Confianza',
      risk: 'Riesgo',
      daysInventory: 'Días Inv.',
      reorderQty: 'Cantidad Reorden',
      reorderPoint: 'Punto Reorden',
      avgMonthly: 'Promedio Mensual',
    },
    forecastDays: {
      short30: '30d',
      short60: '60d',
      short90: '90d',
    },
    avgPerDay: 'Prom/día',
    confidence: { HIGH: 'ALTA', MEDIUM: 'MEDIA', LOW: 'BAJA' },
    risks: { STOCKOUT_RISK: 'RUPTURA', OVERSTOCK_RISK: 'SOBRESTOCK', OK: 'OK' },
    empty: 'La IA no pronosticó ningún producto',
    errors: {
      loadFailed: 'Fallo al cargar el pronóstico',
      apiKeyMissing: 'Clave API de OpenAI no configurada',
      apiKeyMissingDesc:
        'Configure su clave API de OpenAI en Configuración de la Organización para usar las funciones de IA.',
      apiKeyRefused: 'OpenAI no aceptó la clave API',
      apiKeyRefusedDesc: 'Revísela o cree una nueva, y guárdela en Configuración de la Organización.',
      configureApiKey: 'Configurar Clave API',
      getApiKeyTitle: 'Obtenga su Clave API de OpenAI',
      getApiKeyDesc: 'Visite el sitio web de OpenAI para crear una cuenta y generar su clave API.',
      configureSettingsTitle: 'Configurar en Configuración',
      configureSettingsDesc:
        'Agregue su clave API en Configuración de la Organización para habilitar las funciones de IA.',
      footerInfo:
        'Una vez configurado, podrá acceder a análisis avanzados impulsados por IA para pronósticos de demanda, optimización de precios y más.',
    },
  },
  priceOptimization: {
    title: 'Recomendaciones de Optimización de Precios por IA',
    splashSubtext: 'Calculando precios óptimos...',
    metrics: {
      recommendations: 'Recomendaciones',
      avgRevenueChange: 'Cambio promedio de ingresos',
      underpriced: 'Productos infravalorados',
    },
    headers: {
      product: 'Producto',
      currentPrice: 'Precio actual',
      recommended: 'Recomendado',
      revenueChange: 'Cambio de ingresos',
      elasticity: 'Elasticidad',
      note: 'Nota',
    },
    empty: 'La IA no recomienda cambiar ningún precio',
    errors: {
      loadFailed: 'Fallo al cargar las recomendaciones de optimización de precios',
    },
  },
  productPerformance: {
    title: 'Análisis del Rendimiento del Producto por IA',
    splashSubtext: 'Analizando métricas de rendimiento...',
    metrics: {
      productsAnalyzed: 'Productos Analizados',
      totalRevenue: 'Ingresos Totales',
      totalProfit: 'Beneficio Total',
      starsDuds: 'Estrellas / Flojos',
    },
    headers: {
      product: 'Producto',
      revenue: 'Ingresos',
      profit: 'Beneficio',
      margin: 'Margen',
      qty: 'Cant.',
      orders: 'Pedidos',
      revenuePct: '% Ingresos',
      velocity: 'Velocidad',
    },
    ratings: { STAR: 'ESTRELLA', WINNER: 'GANADOR', AVERAGE: 'PROMEDIO', DUD: 'FLOJO' },
    empty: 'Todavía no hay productos vendidos',
    errors: {
      loadFailed: 'Fallo al cargar el análisis de rendimiento del producto',
    },
  },
  slowMoving: {
    title: 'Alerta de Inventario de Lenta Rotación por IA',
    splashSubtext: 'Detectando artículos de lenta rotación...',
    metrics: {
      alerts: 'Alertas',
      capitalLocked: 'Capital Inmovilizado',
      analysisPeriod: 'Período de Análisis',
    },
    days: '{{count}} {{count|día|días}}',
    headers: {
      product: 'Producto',
      available: 'Disponible',
      daysInventory: 'Días de Inv.',
      daysSinceSale: 'Días desde la Venta',
      risk: 'Riesgo',
      action: 'Acción',
    },
    risks: { SLOW: 'LENTA', DEAD: 'MUERTA' },
    empty: 'Ningún producto se queda en el estante',
    errors: {
      loadFailed: 'Fallo al cargar las alertas de lenta rotación',
    },
  },
  crossSell: {
    title: 'Oportunidades de Venta Cruzada y Paquetes por IA',
    splashSubtext: 'Buscando pares de paquetes óptimos...',
    searchPlaceholder: 'Buscar por etiqueta de sugerencia',
    metrics: {
      suggestions: 'Sugerencias',
      bundles: 'Paquetes',
      generatedAt: 'Generado el',
    },
    headers: {
      suggestionOrBundle: 'Sugerencia / Paquete',
      products: 'Productos',
      affinity: 'Afinidad',
      aovLift: 'Aumento AOV',
      notes: 'Notas',
    },
    labels: {
      bundle: 'PAQUETE',
      xsell: 'X-SELL',
    },
    empty: 'La IA no encontró nada que ofrecer junto',
    errors: {
      loadFailed: 'Fallo al cargar el análisis de venta cruzada',
    },
  },
  stockOutImpact: {
    title: 'Análisis de Impacto de Rupturas de Stock por IA',
    splashSubtext: 'Optimizando las ideas de impacto...',
    metrics: {
      productsAffected: 'Productos afectados',
      totalLostRevenue: 'Ingresos totales perdidos',
      criticalProducts: 'Productos críticos',
      highUrgency: 'Alta urgencia',
    },
    headers: {
      product: 'Producto',
      lostRevenue: 'Ingresos perdidos',
      frequency: 'Frecuencia',
      days: 'Días',
      impact: 'Impacto',
      recoveryPotential: 'Potencial de recuperación',
      recoveryActions: 'Acciones de recuperación',
    },
    impacts: { HIGH: 'ALTO', MEDIUM: 'MEDIO', LOW: 'BAJO' },
    empty: 'No hay productos agotados',
    errors: {
      loadFailed: 'Fallo al cargar el análisis de impacto de rupturas de stock',
    },
  },
  chat: {
    title: 'Pronóstico de Productos con IA',
    expectedBenefits: 'Beneficios esperados:',
    cards: {
      demandForecasting: {
        title: 'IA Pronóstico de la Demanda',
        benefits:
          '15–30% menos rupturas de stock, 20–40% menos exceso de inventario, aumento directo de ventas',
      },
      stockOutImpact: {
        title: 'IA Análisis del Impacto de Rupturas de Stock',
        benefits:
          'Recuperar 10–25% de ventas perdidas, mejorar la satisfacción del cliente, priorizar reposición',
      },
      priceOptimization: {
        title: 'IA Recomendaciones de Optimización de Precios',
        benefits: 'Mejora del margen del 5–15%, mayores ingresos sin pérdida de volumen',
      },
      productPerformance: {
        title: 'IA Análisis del Rendimiento del Producto',
        benefits: 'Mejor mezcla de productos, 20–30% de mejora en asignación de recursos',
      },
      slowMoving: {
        title: 'IA Alerta de Inventario de Lenta Rotación',
        benefits: 'Liberar 15–25% de capital de trabajo, reducir costos de almacenamiento, evitar bajas',
      },
      crossSell: {
        title: 'IA Oportunidades de Venta Cruzada y Paquetes',
        benefits: 'Aumento del 10–20% en el valor medio del pedido, mejor experiencia del cliente',
      },
    },
  },
};
